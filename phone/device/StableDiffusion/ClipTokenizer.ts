/*
 * Encodes text by byte-pair merging: words are spelled as bytes in the vocabulary's letters, then
 * neighbouring parts are joined by rank until no known pair is left. The constructor reads the
 * vocabulary files synchronously and fails if a special token has no id. After that, encoding
 * works from memory and remembers the ids of words it has met.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

/**
 * The order of the alternatives matters: without the contractions in front, the apostrophe would
 * be a word of its own. Digits stand alone, so "it's 42!" gives "it", "'s", "4", "2" and "!".
 */
const WORDS = /'s|'t|'re|'ve|'m|'ll|'d|\p{L}+|\p{N}|[^\s\p{L}\p{N}]+/gu;
const START = '<|startoftext|>';
const END = '<|endoftext|>';

interface Vocabulary {
  vocab: Record<string, number>;
  /** Pairs of tokens that are merged, by priority. */
  merges: (string | [string, string])[];
}

/** Converts texts to the token ids of image models. */
export class ClipTokenizer {
  readonly start: number;
  readonly end: number;
  /** The token id that fills the rest of a block. */
  readonly filling: number;
  private readonly ids: Map<string, number>;
  private readonly ranks: Map<string, number>;
  private readonly known = new Map<string, number[]>();

  /** Reads "vocab.json" and "merges.txt", or "tokenizer.json". */
  constructor(folder: string) {
    const { vocab, merges } = readVocabulary(folder);
    this.ids = new Map(Object.entries(vocab));
    // Both forms of a pair become "a b", the key that `nextPair` builds. The position in the list
    // is the rank, and lower ranks merge first.
    this.ranks = new Map(merges.map((pair, rank) => [typeof pair === 'string' ? pair : pair.join(' '), rank]));
    this.start = this.idOf(START);
    this.end = this.idOf(END);
    this.filling = this.idOf(fillingOf(folder));
  }

  /** Returns the token ids without start and end tokens. */
  encode(text: string): number[] {
    const words = text.normalize('NFC').toLowerCase().match(WORDS) ?? [];
    return words.flatMap((word) => {
      const ids = this.known.get(word) ?? this.split(word);
      this.known.set(word, ids);
      return ids;
    });
  }

  private split(word: string): number[] {
    // Works on UTF-8 bytes, not characters, so "é" starts as two parts.
    const parts = Array.from(Buffer.from(word), (byte) => LETTERS[byte] as string);
    // Marks the end of the word on its last letter: "cat" starts as "c", "a", "t</w>". `WORDS`
    // matches at least one character, so there is a part to pop.
    parts.push(`${parts.pop()}</w>`);
    // Each round joins the best pair wherever it occurs, from left to right, so "a", "a", "a"
    // becomes "aa", "a". Every round shortens the list, which ends the loop.
    for (let pair = this.nextPair(parts); pair; pair = this.nextPair(parts)) {
      for (let i = 1; i < parts.length; i++) {
        if (`${parts[i - 1]} ${parts[i]}` === pair) parts.splice(i - 1, 2, pair.replace(' ', ''));
      }
    }
    return parts.map((part) => this.ids.get(part) ?? this.end);
  }

  /** The pair with the highest priority. */
  private nextPair(parts: readonly string[]): string | undefined {
    let best: string | undefined;
    let bestRank = Number.POSITIVE_INFINITY;
    for (let i = 1; i < parts.length; i++) {
      const pair = `${parts[i - 1]} ${parts[i]}`;
      const rank = this.ranks.get(pair) ?? Number.POSITIVE_INFINITY;
      if (rank < bestRank) [best, bestRank] = [pair, rank];
    }
    return best;
  }

  private idOf(token: string): number {
    const id = this.ids.get(token);
    if (id === undefined) throw new Error(`The image model's tokenizer lacks "${token}".`);
    return id;
  }
}

function readVocabulary(folder: string): Vocabulary {
  const vocab = readJson(folder, 'vocab.json') as Vocabulary['vocab'] | undefined;
  if (vocab) {
    const lines = readFileSync(join(folder, 'merges.txt'), 'utf8').split(/\r?\n/);
    // Only the version header is skipped, not each line with "#", because that character can be
    // part of a pair.
    return { vocab, merges: lines.filter((line) => line.trim() && !line.startsWith('#version')) };
  }
  const whole = readJson(folder, 'tokenizer.json') as { model: Vocabulary } | undefined;
  if (!whole) throw new Error('The image model has no tokenizer: "tokenizer/vocab.json" is missing.');
  return whole.model;
}

type Token = string | { content: string } | null;

function fillingOf(folder: string): string {
  const files = ['special_tokens_map.json', 'tokenizer_config.json'].map((name) => readJson(folder, name));
  const token = (files as ({ pad_token?: Token } | undefined)[]).map((file) => file?.pad_token).find(Boolean);
  // Missing or null entries in both files fall back to the end token.
  return (typeof token === 'string' ? token : token?.content) ?? END;
}

function readJson(folder: string, name: string): unknown {
  const file = join(folder, name);
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : undefined;
}

/**
 * Bytes 33–126, 161–172 and 174–255 stand for themselves. The other 68 get codes from 256 on,
 * which can't collide with these: the space, byte 32, becomes 288. No letter is therefore a space,
 * which can separate the parts of a pair.
 */
const isPrintable = (byte: number) => (byte >= 33 && byte <= 126) || (byte >= 161 && byte !== 173);

/** The vocabulary represents each byte by a printable character. */
const LETTERS = (() => {
  let spare = 256;
  return Array.from({ length: 256 }, (_, byte) => String.fromCharCode(isPrintable(byte) ? byte : spare++));
})();
