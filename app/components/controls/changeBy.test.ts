import type { TextInputChangeEvent } from 'react-native';
import { expect, test } from 'vitest';
import { changeBy } from './changeBy.web.ts';

test.each([
  ['a letter', 'Hell', 'Hello', 'insertText', 'o', 'o'],
  ['a text that begins like the one it replaces', 'Dear Jo', 'Dear Ann', 'insertFromPaste', 'Dear Ann', 'Dear Ann'],
  ['lines from a keyboard', '', 'Dear Ann,\nHello', 'insertText', 'Dear Ann,', 'Dear Ann,\nHello'],
  ['the next word while somebody dictates', 'Remind', 'Remind me', 'insertCompositionText', 'Remind me', ' me'],
  ['nothing by "Undo"', '', 'Dear Ann,\nHello', 'historyUndo', null, ''],
])('what came in at one stroke: %s', (_, before, text, inputType, data, inserted) => {
  const event = { nativeEvent: { text, inputType, data } } as unknown as TextInputChangeEvent;
  expect(changeBy(event, before)).toEqual({ before, after: text, inserted });
});
