import { extractKeyPhrases } from '../../database/fullTextSearch.ts';

/** More letters than a word has. */
const WORD = 60;
const WORD_BEFORE = /(?:(?<![\p{L}\d.])\d+(?:\.\d+)?\s)?[\p{L}\p{N}-]*$/u;
const WORD_AFTER = /^[\p{L}\p{N}-]*/u;

/** The key phrases of a text without punctuation, but with their numbers, and with whole words such as "34-year-old". */
export function picturePhrases(text: string): string[] {
  const phrases = extractKeyPhrases(text).map((phrase) => {
    const at = text.indexOf(phrase);
    if (at < 0) return withoutPunctuation(phrase);
    const end = at + phrase.length;
    const [before] = WORD_BEFORE.exec(text.slice(Math.max(0, at - WORD), at)) ?? [''];
    const [after] = WORD_AFTER.exec(text.slice(end, end + WORD)) ?? [''];
    return withoutPunctuation(before + phrase + after);
  });
  return [...new Set(phrases)].filter(Boolean);
}

const withoutPunctuation = (phrase: string) =>
  phrase
    .replace(/[^\p{L}\p{M}\p{N}_\s]/gu, (sign, at: number) => (isInside(phrase, at) ? sign : ''))
    .replace(/\s/g, ' ')
    .trim();

/** A hyphen within a word, or a point within a number. */
const isInside = (text: string, at: number) =>
  /^(?:[\p{L}\p{N}]-[\p{L}\p{N}]|\d\.\d)$/u.test(text.slice(at - 1, at + 2));
