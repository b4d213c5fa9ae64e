import { useState } from 'react';
import { areObjectsEqual } from '../../services/utils/values.ts';

/**
 * The content of an editor's fields. `index` is that of the edited entry, -1 for a new one, null while the editor is
 * closed. `fill` returns the initial content whenever the editor opens. `keep` preserves the content until the same
 * entry is opened again.
 */
export function useDraft<Draft extends object>(
  index: number | null,
  empty: Draft,
  fill: (index: number, last: Draft) => Draft,
): [draft: Draft, change: (changes: Partial<Draft>) => void, keep: () => void] {
  const [draft, setDraft] = useState(empty);
  const [lastInitial, setLastInitial] = useState(empty);
  const [keptIndex, setKeptIndex] = useState<number | null>(null);
  const [shownIndex, setShownIndex] = useState<number | null>(null);
  if (index !== shownIndex) {
    setShownIndex(index);
    if (index !== null) {
      const initial = fill(index, draft);
      // After a deletion the index may belong to another entry.
      const isKept = keptIndex === index && (index < 0 || areObjectsEqual(initial, lastInitial));
      if (!isKept) setDraft(initial);
      setLastInitial(initial);
      setKeptIndex(null);
    }
  }
  return [draft, (changes) => setDraft((now) => ({ ...now, ...changes })), () => setKeptIndex(index)];
}
