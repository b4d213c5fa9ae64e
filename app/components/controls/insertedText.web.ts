import type { TextInputChangeEvent } from 'react-native';

/** What one input event has added to a field: a letter, or all that was pasted. `before`: the field's text until then. */
export function insertedText({ nativeEvent }: TextInputChangeEvent, before: string): string {
  const { text, inputType = '', data } = nativeEvent as typeof nativeEvent & Partial<InputEvent>;
  // "Undo" brings back what was there.
  if (inputType.startsWith('history')) return '';
  const added = addedTo(before, text);
  // A pasted text may begin or end like the one that it replaces: then only `data` is complete. Of several lines from a
  // phone's keyboard, `data` is only the first.
  return data && data.length > added.length ? data : added;
}

function addedTo(before: string, after: string): string {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start++;
  let end = 0;
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end++;
  return after.slice(start, after.length - end);
}
