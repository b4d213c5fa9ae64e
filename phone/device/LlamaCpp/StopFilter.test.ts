import { expect, it } from 'vitest';
import { StopFilter } from './StopFilter.ts';

it.each([
  ['cut anywhere', '<|end|>', ['Hello', ' wor', 'ld<|e', 'nd', '|>', ' more'], 'Hello world'],
  ['begun and not finished', '<|end|>', ['a <', '|b', '>'], 'a <|b>'],
  ['begun anew within its own beginning', 'aab', ['xa', 'a', 'ab', 'c'], 'xa'],
  ['never there', '', ['a', '\n\n'], 'a\n\n'],
])('lets nothing of a stop string through: %s', (_name, stopString, pieces, text) => {
  const filter = new StopFilter(stopString);
  expect(pieces.map((piece) => filter.add(piece)).join('') + filter.end()).toBe(text);
});
