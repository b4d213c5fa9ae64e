import { describe, expect, test, vi } from 'vitest';
import { loadTranslations, setInterfaceLanguage } from '../../i18n/translation.ts';
import {
  formatTimeMs,
  getHumanFriendlyTimeInterval,
  getHumanReadableDate,
  humaniseDate,
  humaniseDuration,
} from './dates.ts';
import {
  createRegexFromString,
  replacePersonalPronouns,
  wordLevelLevenshtein,
  wordLevelSimilarity,
} from './language.ts';
import { formatBytes, formatDecimals, humaniseNumber } from './numbers.ts';
import { getFilenameFromPath, getFilenameWithExtFromPath, shownAddress } from './paths.ts';
import {
  beginningAndEnd,
  breakTextIntoSquare,
  findOverlapAtEnding,
  getFirstName,
  getLastFewChatHistoriesAsString,
  matchesSearch,
  removeThinkingTags,
  shortenString,
  shortNameAmong,
  splitStringByMiddleSpace,
  truncate,
  withoutThoughts,
} from './text.ts';
import { areObjectsEqual, debounce, deepMerge } from './values.ts';

test.each([
  [shownAddress('https://me:p@ss@host:80/v1/@cf/chat?key=abc#d'), 'https://host:80/v1/@cf/chat'],
  [shownAddress('file:///documents/me@home?.gguf'), 'file:///documents/me@home?.gguf'],
  [truncate('short\ntext', 10), 'short\ntext'],
  [truncate('one\ntwo three', 10), 'one two th...'],
  [truncate('Look: 👩‍🚀 flies', 8), 'Look: ...'],
  [shortenString('abcdef', 4), 'abc...'],
  [getFirstName('The Wise Owl'), 'Wise'],
  [getFirstName('A The Knight'), 'Knight'],
  [getFirstName('The A'), 'A'],
  [getFirstName('the'), 'the'],
  [getFirstName(undefined), ''],
  [shortNameAmong('Captain Ann', ['Captain Ann', 'Captain Bo', 'Cleo K']), 'Captain Ann'],
  [shortNameAmong('Cleo K', ['Captain Ann', 'Captain Bo', 'Cleo K']), 'Cleo'],
  [removeThinkingTags('<THINK>a\nb</think> yes <think>c</think>'), 'yes'],
  [removeThinkingTags('[THINK]a\nb[/THINK]yes'), 'yes'],
  [removeThinkingTags('I think so</thought> yes'), 'yes'],
  [removeThinkingTags('<|channel|>analysis<|message|>a<|end|><|start|>assistant<|channel|>final<|message|>yes'), 'yes'],
  [withoutThoughts('[THINK]cut off'), ''],
  [withoutThoughts('Hm</think> `<think>a</think>` is a mark'), '`<think>a</think>` is a mark'],
  [withoutThoughts('So:\n```\n<think>\n</think>\n```'), 'So:\n```\n<think>\n</think>\n```'],
  [findOverlapAtEnding('Hello<|im', '<|im_end|>'), '<|im'],
  [findOverlapAtEnding('xaba', 'abab'), 'a'],
  [findOverlapAtEnding('abc', 'xyz'), undefined],
  [breakTextIntoSquare('works at the company of', 12), ['works', 'at', 'the', 'company', 'of']],
  [splitStringByMiddleSpace('one two three'), ['one two', 'three']],
  [splitStringByMiddleSpace('one twothree'), ['one', 'twothree']],
  [getLastFewChatHistoriesAsString(['A', 'B', 'C', 'D', 'E', 'F'].map((message) => ({ message }))), 'f\ne\nd\nc\nb'],
  [formatBytes(0), '0 Byte'],
  [formatBytes(1536), '1.5 KB'],
  [formatBytes(1018.71 * 1024 ** 2), '0.99 GB'],
  [truncate('Good 🌞 morning', 6), 'Good ...'],
  [shortenString('Good 🌞 morning', 7), 'Good ...'],
  [beginningAndEnd('Good 🌞 morning 🌞 all', 10), 'Good  …  all'],
  [humaniseNumber(1000), '1.0K'],
  [humaniseNumber(999), '999'],
  [formatTimeMs(61_500), '1 minute 1.50 seconds'],
  [formatTimeMs(3_600_000), '1 hour'],
  [formatTimeMs(0), '0.00 seconds'],
  [humaniseDuration(59.6), '60s'],
  [humaniseDuration(-2), '0s'],
  [humaniseDuration(3599), '59 minutes'],
  [getHumanFriendlyTimeInterval(-7200), '2 hours'],
  [getHumanFriendlyTimeInterval(2_592_000), '1 months'],
  [getFilenameFromPath('/a/notes.old.txt'), 'notes.old'],
  [getFilenameWithExtFromPath('https://x/y.gguf?download=1'), 'y.gguf'],
  [replacePersonalPronouns('I told you about me, You', 'Ann', 'Bo'), 'Ann told Bo about me, You'],
])('%j is %j', (result, expected) => {
  expect(result).toEqual(expected);
});

test.each([
  ['elodie', 'Élodie'],
  ['ÉLODIE', 'elodie'],
  ['KIP', 'ＫＩＰ'],
  ['lodz', 'Łódź'],
  ['ガク', 'ｶﾞｸ'],
  ['ёлка', 'Елка'],
])('a search for %j finds %j', (search, text) => expect(matchesSearch(search, 'Nobody', text)).toBe(true));

test("different letters don't match", () => {
  expect([matchesSearch('か', 'が'), matchesSearch('kip', 'Kap'), matchesSearch('', 'Kip')]).toEqual([
    false,
    false,
    true,
  ]);
});

test('the format of a date depends on its distance', () => {
  vi.useFakeTimers({ now: new Date(2025, 2, 20, 12) });
  expect(humaniseDate(new Date(2025, 2, 20, 11, 55))).toBe('5 minutes ago');
  expect(humaniseDate(new Date(2025, 2, 3, 16, 5))).toBe('March 3rd, 4:05 PM');
  expect(humaniseDate(new Date(2023, 2, 3, 16, 5))).toBe('March 3rd, 2023, 4:05 PM');
  expect(humaniseDate(Number.NaN)).toBe('NaN');
  expect(getHumanReadableDate(1e17)).toBe('100000000000000000');
  vi.useRealTimers();
});

test('sizes, numbers, times and dates are in the language of the interface, except for models', async () => {
  vi.useFakeTimers({ now: new Date(2025, 2, 20, 12) });
  await Promise.all(['es', 'ru', 'ja'].map(loadTranslations));
  const tell = (language: string) => {
    setInterfaceLanguage(language);
    return [
      formatBytes(1536),
      formatDecimals(1234.5, 2),
      formatTimeMs(61_500),
      humaniseDuration(7200),
      humaniseDate(new Date(2025, 2, 20, 11, 55)),
      getHumanReadableDate(new Date(2023, 2, 3)),
    ];
  };
  expect(tell('es')).toEqual([
    '1,5 kB',
    '1234,50',
    '1 minuto 1,50 segundos',
    '2 horas',
    'hace 5 minutos',
    '3 de marzo de 2023',
  ]);
  expect(tell('ru').slice(3, 5)).toEqual(['2 часа', '5 минут назад']);
  expect(tell('ja').at(-1)).toBe('2023年3月3日');
  expect(humaniseNumber(12_345)).toBe('1.2万');
  expect([formatBytes(1536, 'en'), humaniseDuration(7200, 'en')]).toEqual(['1.5 KB', '2 hours']);
  // No table: the screens are in English.
  expect(tell('de').at(-1)).toBe('March 3, 2023');
  vi.useRealTimers();
});

test('objects are merged and compared deeply', () => {
  const merged = deepMerge({ a: { x: 1 }, list: [1, 2] }, { a: { y: 2 }, list: [3] });
  expect(areObjectsEqual(merged, { a: { x: 1, y: 2 }, list: [3] })).toBe(true);
  expect(areObjectsEqual({ a: undefined }, { b: undefined })).toBe(false);
});

test('a debounced action runs once, with the last arguments', () => {
  vi.useFakeTimers();
  const action = vi.fn();
  const debounced = debounce(action, 100);
  debounced(1);
  vi.advanceTimersByTime(99);
  debounced(2);
  vi.advanceTimersByTime(100);
  expect(action.mock.calls).toEqual([[2]]);
  vi.useRealTimers();
});

describe('words', () => {
  test('differ as words, however many there are', () => {
    expect(wordLevelLevenshtein('the old house', 'the house')).toBe(1);
    expect(wordLevelSimilarity('', '')).toBe(1);
    const many = Array.from({ length: 63 }, (_, index) => `w${index}`);
    expect(wordLevelLevenshtein(many.join(' '), [...many.slice(0, 62), 'w0'].join(' '))).toBe(1);
  });

  test.each([
    ['/abc/i', 'xABC', true],
    ['/hello/', 'say hello', true],
    ['a(b', 'xa(b', true],
    ['/a/q', 'a', false],
  ])('%s as a pattern', (pattern, text, matches) => {
    expect(createRegexFromString(pattern).test(text)).toBe(matches);
  });
});
