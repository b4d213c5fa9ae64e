import { useEffect } from 'react';
import { AccessibilityInfo } from 'react-native';

/** Announces each new step of a long task to screen readers. The numbers in its status change too often for that. */
export function useAnnouncedSteps(status: string | null): void {
  const step = status?.replace(/\d+(\/\d+|%)?/g, '').trim();
  useEffect(() => {
    if (step) AccessibilityInfo.announceForAccessibility(step);
  }, [step]);
}
