import { useState } from 'react';

/**
 * What the fields of an editor hold. Whenever it opens, for the entry at `index` or at -1 for a new one, `fill` says what
 * they begin with; null while it is closed. Gives the fields and what changes some of them.
 */
export function useDraft<Draft extends object>(
  index: number | null,
  empty: Draft,
  fill: (index: number, last: Draft) => Draft,
): [draft: Draft, change: (changes: Partial<Draft>) => void] {
  const [draft, setDraft] = useState(empty);
  const [shownIndex, setShownIndex] = useState<number | null>(null);
  if (index !== shownIndex) {
    setShownIndex(index);
    if (index !== null) setDraft(fill(index, draft));
  }
  return [draft, (changes) => setDraft((now) => ({ ...now, ...changes }))];
}
