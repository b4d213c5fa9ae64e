import { distance } from 'fastest-levenshtein';

const FIRST_PERSON = ['I', 'me', 'my', 'mine', 'myself'];
const SECOND_PERSON = ['you', 'your', 'yours', 'yourself'];

/** How many words must be inserted, deleted or replaced to turn one text into the other. */
export function wordLevelLevenshtein(a: string, b: string): number {
  // Each distinct word becomes one character, so that the distance between the texts is counted in words.
  const codes = new Map<string, string>();
  const encode = (text: string) =>
    words(text)
      .map((word) => {
        const code = codes.get(word) ?? String.fromCharCode(codes.size);
        codes.set(word, code);
        return code;
      })
      .join('');
  return distance(encode(a), encode(b));
}

/** 1 for the same words, 0 when all differ. */
export function wordLevelSimilarity(a: string, b: string): number {
  return 1 - wordLevelLevenshtein(a, b) / Math.max(words(a).length, words(b).length);
}

/** Replaces only pronouns between spaces, in their usual spelling. */
export function replacePersonalPronouns(text: string, first: string, second: string): string {
  return text
    .split(' ')
    .map((word) => {
      if (FIRST_PERSON.includes(word)) return first;
      return SECOND_PERSON.includes(word) ? second : word;
    })
    .join(' ');
}

/** From "/body/flags" or a pattern. An invalid pattern matches its own text. */
export function createRegexFromString(text: string): RegExp {
  const [, body, flags] = /^\/([\s\S]+)\/([a-z]*)$/i.exec(text) ?? [];
  const written = body === undefined ? undefined : tryRegex(body, flags);
  return written ?? tryRegex(text) ?? new RegExp(text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'));
}

function tryRegex(pattern: string, flags?: string): RegExp | undefined {
  try {
    return new RegExp(pattern, flags);
  } catch {
    return undefined;
  }
}

function words(text: string): string[] {
  return text.trim().split(/\s+/);
}
