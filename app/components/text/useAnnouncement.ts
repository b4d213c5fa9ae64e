import { useEffect, useRef } from 'react';
import { AccessibilityInfo } from 'react-native';

/** Has a screen reader say a text once something that wasn't so has come true; undefined while nobody knows. */
export function useAnnouncement(isTrue: boolean | undefined, text: string | (() => string)): void {
  const wasTrue = useRef(isTrue);
  useEffect(() => {
    if (isTrue && wasTrue.current === false) {
      AccessibilityInfo.announceForAccessibility(typeof text === 'string' ? text : text());
    }
    wasTrue.current = isTrue;
  }, [isTrue, text]);
}
