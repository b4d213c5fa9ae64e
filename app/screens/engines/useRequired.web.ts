import { useRef, useState } from 'react';
import type { TextInput } from 'react-native';

/** Focuses the field and scrolls the error below it into view. */
function show(field: TextInput | null): void {
  field?.focus();
  (field as unknown as HTMLElement | null)?.scrollIntoView({ block: 'nearest' });
}

/** A required field. The error shows when the user tries to save without it. */
export function useRequired(isMissing: boolean, error: string) {
  const ref = useRef<TextInput>(null);
  const [isMarked, mark] = useState(false);
  return {
    field: { ref, error: isMarked && isMissing ? error : null },
    /** Whether the entry can be saved. */
    check() {
      mark(isMissing);
      if (isMissing) show(ref.current);
      return !isMissing;
    },
    forget: () => mark(false),
  };
}
