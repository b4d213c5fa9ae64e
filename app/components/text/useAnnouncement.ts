import { useEffect, useRef } from 'react';
import { AccessibilityInfo } from 'react-native';

/**
 * Announces a text, unless it is empty, to screen readers when `isTrue` changes from false to true. It is undefined while it
 * is unknown.
 */
export function useAnnouncement(isTrue: boolean | undefined, text: string | (() => string)): void {
  const wasTrue = useRef(isTrue);
  useEffect(() => {
    if (isTrue && wasTrue.current === false) {
      const words = typeof text === 'string' ? text : text();
      if (words) AccessibilityInfo.announceForAccessibility(words);
    }
    wasTrue.current = isTrue;
  }, [isTrue, text]);
}
