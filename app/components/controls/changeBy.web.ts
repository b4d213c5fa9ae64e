import type { TextInputChangeEvent } from 'react-native';
import { differenceOf, type TextChange } from '../../services/utils/text.ts';

/** What one input event has done to a field. `before`: the field's text until then. */
export function changeBy({ nativeEvent }: TextInputChangeEvent, before: string): TextChange {
  const { text: after, inputType = '', data } = nativeEvent as typeof nativeEvent & Partial<InputEvent>;
  // "Undo" brings back what was there.
  if (inputType.startsWith('history')) return { before, after, inserted: '' };
  const { added } = differenceOf(before, after);
  // A pasted text may begin or end like the one that it replaces: then only `data` is complete. Of several lines from a
  // phone's keyboard, `data` is only the first. While somebody dictates, it is all that was said so far.
  const isComplete = data && data.length > added.length && inputType !== 'insertCompositionText';
  return { before, after, inserted: isComplete ? data : added };
}
