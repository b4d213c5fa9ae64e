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
  const [initial, setInitial] = useState(empty);
  const [kept, setKept] = useState<Record<number, { initial: Draft; draft: Draft }>>({});
  const [shownIndex, setShownIndex] = useState<number | null>(null);
  if (index !== shownIndex) {
    setShownIndex(index);
    if (index !== null) {
      const stored = fill(index, draft);
      const { [index]: last, ...others } = kept;
      // After a deletion the index may belong to another entry.
      const isKept = last && (index < 0 || areObjectsEqual(stored, last.initial));
      setDraft(isKept ? last.draft : stored);
      setInitial(stored);
      setKept(others);
    }
  }
  const change = (changes: Partial<Draft>) => setDraft((now) => ({ ...now, ...changes }));
  const keep = () => setKept((now) => (index === null ? now : { ...now, [index]: { initial, draft } }));
  return [draft, change, keep];
}
