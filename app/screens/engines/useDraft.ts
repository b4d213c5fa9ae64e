import { useState } from 'react';
import { areObjectsEqual } from '../../services/utils/values.ts';

/**
 * What the fields of an editor hold. Whenever it opens, for the entry at `index` or at -1 for a new one, `fill` says what
 * they begin with; null while it is closed. Gives the fields, what changes some of them, and what keeps them until the
 * same entry is opened again.
 */
export function useDraft<Draft extends object>(
  index: number | null,
  empty: Draft,
  fill: (index: number, last: Draft) => Draft,
): [draft: Draft, change: (changes: Partial<Draft>) => void, keep: () => void] {
  const [draft, setDraft] = useState(empty);
  const [beginning, setBeginning] = useState(empty);
  const [isKept, setKept] = useState(false);
  const [shownIndex, setShownIndex] = useState<number | null>(null);
  if (index !== shownIndex) {
    setShownIndex(index);
    if (index !== null) {
      const begins = fill(index, draft);
      if (!isKept || !areObjectsEqual(begins, beginning)) setDraft(begins);
      setBeginning(begins);
      setKept(false);
    }
  }
  return [draft, (changes) => setDraft((now) => ({ ...now, ...changes })), () => setKept(true)];
}
