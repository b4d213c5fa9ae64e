/*
 * Checks the editing keys on strings with a drawn selection. `type` turns the marks into offsets,
 * applies the returned Edit and draws the marks again, so one comparison covers both text and
 * selection. A null Edit stays null.
 */
import { expect, it } from 'vitest';
import { type Edit, pressEnter, pressTab } from './typing.ts';

/** "[" and "]" mark the selection, and "|" the caret. */
function type(marked: string, press: (code: string, start: number, end: number) => Edit | null): string | null {
  // A caret becomes an empty selection, so both notations share one path.
  const text = marked.replace('|', '[]');
  const code = text.replace(/[[\]]/g, '');
  // The "]" also counts the "[" before it: 'a = 1[]' has them at 5 and 6, which gives 5 and 5.
  const edit = press(code, text.indexOf('['), text.indexOf(']') - 1);
  if (!edit) return null;
  const { from, to, text: put, selected } = edit;
  const result = code.slice(0, from) + put + code.slice(to);
  const [start, end] = selected;
  if (start === end) return `${result.slice(0, start)}|${result.slice(start)}`;
  return `${result.slice(0, start)}[${result.slice(start, end)}]${result.slice(end)}`;
}

it.each([
  ['a = 1|', 'a = 1\n|'],
  ['  if a:|', '  if a:\n      |'],
  ['    return| a', '    return\n    | a'],
  ['    |    a', '    \n    |    a'],
  ['if a:\n    b[ = 2]', 'if a:\n    b\n    |'],
])('Enter keeps the indentation: %j', (before, after) => {
  expect(type(before, pressEnter)).toBe(after);
});

it.each([
  ['|a', '    |a', false],
  ['  a|', '  a |', false],
  ['a\n[b\n\nc]\nd', 'a\n    [b\n\n    c]\nd', false],
  ['[a\n]b', '    [a\n]b', false],
  ['if a:\n      b|', 'if a:\n  b|', true],
  ['    a\n  [  b\n  c]', '    a\n[b\nc]', true],
  ['|a', null, true],
])('Tab moves lines: %j', (before, after, back) => {
  expect(type(before, (...place) => pressTab(...place, back))).toBe(after);
});
