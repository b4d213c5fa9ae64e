import { expect, test } from 'vitest';
import { StopStringFilter } from './StopStringFilter.ts';

/** What listeners get for a reply in these pieces. */
function hear(stopString: string, pieces: string[]): [string, string][] {
  const heard: [string, string][] = [];
  const filter = new StopStringFilter(stopString, (fullText, piece) => heard.push([fullText, piece]));
  for (const piece of pieces) filter.add(piece);
  filter.end();
  return heard;
}

const END = '<|im_end|>';

test.each<[name: string, stopString: string, pieces: string[], heard: [string, string][]]>([
  [
    'a stop string cut in two',
    END,
    ['Hello', ' wor', 'ld<|im', '_end|>'],
    [
      ['Hello', 'Hello'],
      ['Hello wor', ' wor'],
      ['Hello world', 'ld'],
    ],
  ],
  ['what only looked like one', END, ['a <', 'b>'], [['a <b>', 'a <b>']]],
  ['a whole one behind text', END, ['end.<|im_end|>'], [['end.', 'end.']]],
  ['text behind it', END, ['a<|im_end|>b', 'c'], [['a', 'a']]],
  ['a reply that ends within it', END, ['a<|im'], [['a', 'a']]],
  ['a longer beginning that holds a shorter one', '\n\nUser:', ['a\n', '\nUser', ': b'], [['a', 'a']]],
  ['a beginning that begins again', 'aab', ['xaa', 'ab', 'c'], [['xa', 'xa']]],
  ['line feeds that come to nothing', '\n\n', ['one\n', 'two', '\n\nthree'], [['one\ntwo', 'one\ntwo']]],
  [
    'no stop string',
    '',
    ['a', '', '<'],
    [
      ['a', 'a'],
      ['a<', '<'],
    ],
  ],
])('%s', (_name, stopString, pieces, heard) => {
  expect(hear(stopString, pieces)).toEqual(heard);
});

test('however a reply is cut, the pieces joined are its text without the stop string', () => {
  const reply = 'He < she <|im_<|im_end|> tail';
  for (let first = 0; first <= reply.length; first++) {
    for (let second = first; second <= reply.length; second++) {
      const heard = hear(END, [reply.slice(0, first), reply.slice(first, second), reply.slice(second)]);
      expect(heard.map(([, piece]) => piece).join('')).toBe('He < she <|im_');
      expect(heard.at(-1)?.[0]).toBe('He < she <|im_');
    }
  }
});

test('the next reply starts empty', () => {
  const heard: string[] = [];
  const filter = new StopStringFilter(END, (fullText) => heard.push(fullText));
  filter.add('one<|im');
  filter.end();
  filter.add('two');
  expect(heard).toEqual(['one', 'two']);
});
