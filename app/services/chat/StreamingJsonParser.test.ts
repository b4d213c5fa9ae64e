/*
 * Checks how the parser cuts JSON objects out of text whose pieces may end anywhere, even within a
 * text or behind a backslash. The tables feed pieces in order to a fresh parser, since its depth,
 * quote state and buffer carry over from call to call.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { StreamingJsonParser } from './StreamingJsonParser.ts';

afterEach(() => {
  vi.restoreAllMocks();
});

// The last column has one list per piece: `{"a":` leaves an object open and gives [], then `1}`
// closes it and gives [{ a: 1 }].
test.each<[name: string, pieces: string[], objects: unknown[][]]>([
  ['an object in two pieces', ['{"a":', '1}'], [[], [{ a: 1 }]]],
  ['two objects in one piece', ['{"a":1} {"a":2}'], [[{ a: 1 }, { a: 2 }]]],
  ['braces and quotes within texts', ['{"a":"}{\\"}"}'], [[{ a: '}{"}' }]]],
  ['a text cut behind its backslash', ['{"a":"\\', '"}"}'], [[], [{ a: '"}' }]]],
  ['nested objects', ['{"a":{"b":{}}}'], [[{ a: { b: {} } }]]],
  ['an event stream', [': hi\n\ndata: {"a":1}\n\ndata: [DO', 'NE]\n\n'], [[{ a: 1 }], []]],
  ['an odd quote between two objects', ['{"a":1} " {"a":2}', '{"a":3}'], [[{ a: 1 }, { a: 2 }], [{ a: 3 }]]],
  ['a closing brace outside', ['} {"a":1}', '}{"a":2}'], [[{ a: 1 }], [{ a: 2 }]]],
])('%s', (_name, pieces, objects) => {
  const parser = new StreamingJsonParser();
  expect(pieces.map((piece) => parser.process(piece))).toEqual(objects);
});

test('an invalid object is dropped, and the following ones are read', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(new StreamingJsonParser().process('{a:1}{"a":2}')).toEqual([{ a: 2 }]);
  expect(warn).toHaveBeenCalledOnce();
});

// The open `{"b` is all that stays. After `reset` the rest of that object, `":2}`, lies outside
// any object and is skipped, so only { c: 3 } comes out.
test('keeps only what may still become an object', () => {
  const parser = new StreamingJsonParser();
  parser.process('data: {"a":1}\n\ndata: {"b');
  expect(parser.getBuffer()).toBe('{"b');
  parser.reset();
  expect(parser.process('":2}{"c":3}')).toEqual([{ c: 3 }]);
});

// The mark counts only outside objects: in the second row it goes away with the finished object,
// in the third the object is still open.
test.each([
  [['data: {"a":1}\n\ndata: [DO', 'NE]\n\n'], true],
  [['data: {"a":"\\ndata: [DONE]"}\n\n'], false],
  [['data: {"a":1,', '\n"b":"data: [DONE]'], false],
])('knows the event that ends an answer: %j', (pieces, isDone) => {
  const parser = new StreamingJsonParser();
  for (const piece of pieces) parser.process(piece);
  expect(parser.isDone).toBe(isDone);
});
