import type { TimeWords } from './TIME_WORDS.ts';

export interface Entry {
  phrase: string;
  signs: [code: string, value: number][];
  /** Other endings are possible: "przypom*". */
  isStem: boolean;
  /** The word may go on with another sign: "пол~". */
  isPrefix: boolean;
}

/** By their first letters, the longest first. */
export type Dictionary = Map<string, Entry[]>;

export const withoutAccents = (text: string) =>
  text
    .replace(/[^\0-\x7f]/g, (letter) => {
      const [plain = letter, ...marks] = letter.normalize('NFD');
      return marks.length && /[a-zа-я]/i.test(plain) && !/й/i.test(letter) ? plain : letter;
    })
    .replace(/[łđ]/g, (letter) => (letter === 'ł' ? 'l' : 'd'));

const dictionaries = new Map<string, Dictionary>();

/** `isPlain` leaves out the accents, as people do who write without them. */
export function dictionaryOf(language: string, words: TimeWords, isPlain: boolean): Dictionary {
  const key = `${language} ${isPlain}`;
  const known = dictionaries.get(key);
  if (known) return known;
  const dictionary: Dictionary = new Map();
  const add = (phrases: string, signs: string) => {
    for (const written of phrases.split('|')) {
      const letters = written.replaceAll('_', ' ').replace(/[*~]$/, '');
      const phrase = isPlain ? withoutAccents(letters) : letters;
      const parsed = signs
        .split(' ')
        .filter(Boolean)
        .map((sign): [string, number] => [sign.charAt(0), Number(sign.slice(1) || Number.NaN)]);
      const entry = { phrase, signs: parsed, isStem: written.endsWith('*'), isPrefix: written.endsWith('~') };
      dictionary.set(phrase.charAt(0), [...(dictionary.get(phrase.charAt(0)) ?? []), entry]);
    }
  };
  const addAll = (list: string, code: string, numberOf = (index: number) => index) => {
    for (const [index, phrases] of list.split(' ').entries()) if (phrases !== '-') add(phrases, code + numberOf(index));
  };
  for (const [signs, phrases] of Object.entries(words.signs)) add(phrases, signs);
  addAll(words.numbers, 'N', (index) => (index > 20 ? (index - 18) * 10 : index));
  addAll(words.ordinals ?? '-', 'r', (index) => index + 1);
  addAll(words.hours ?? '-', 'O', (index) => index + 1);
  addAll(words.weekdays, 'W');
  addAll(words.months ?? '-', 'M', (index) => index + 1);
  for (const entries of dictionary.values()) entries.sort((a, b) => b.phrase.length - a.phrase.length);
  dictionaries.set(key, dictionary);
  return dictionary;
}
