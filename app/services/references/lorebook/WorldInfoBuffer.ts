/*
 * Finds the keys of lorebook entries in the first of the given messages. An entry's scan depth
 * says how many messages are joined into its text, and results are kept per text, so entries of
 * equal depth share them. searchPatterns must have finished before matchKeys or getScore runs:
 * these are synchronous and read the pattern results that it stored. A key without such a result
 * is searched as plain text.
 */
import { testUntrustedPatterns } from '../../utils/patterns/untrustedPatterns.ts';
import { readPattern } from './readPattern.ts';
import { type WorldInfoEntry, WorldInfoLogic } from './WorldInfoEntry.ts';

const DEFAULT_DEPTH = 2;
const MAXIMUM_DEPTH = 1000;

interface Searched {
  lowerCase: string;
  /** Whether a key that is a pattern was found. */
  patterns: Map<string, boolean>;
}

/** The messages that are searched for keys. */
export class WorldInfoBuffer {
  private readonly messages: string[];
  /** Joined texts, by number of messages. */
  private readonly texts = new Map<number, string>();
  private readonly searched = new Map<string, Searched>();

  constructor(messages: string[]) {
    this.messages = messages.slice(0, MAXIMUM_DEPTH).map((message) => message.trim());
  }

  getDepth(): number {
    return DEFAULT_DEPTH;
  }

  /** Must run before matching. Tests all patterns in a worker: they come from others and may never end. */
  async searchPatterns(entries: WorldInfoEntry[]): Promise<void> {
    const wanted = new Map<string, Map<string, RegExp>>();
    for (const entry of entries) {
      const text = this.get(entry);
      const patterns = wanted.get(text) ?? new Map<string, RegExp>();
      // Entries with the same text share one map, so a pattern that several of them use is tested
      // once per text.
      wanted.set(text, patterns);
      for (const key of [...listKeys(entry.keys), ...listKeys(entry.keysecondary)]) {
        const pattern = readPattern(key.trim());
        if (pattern) patterns.set(key.trim(), pattern);
      }
    }
    await Promise.all([...wanted].map(([text, patterns]) => this.search(text, patterns)));
  }

  /** The text that is searched for an entry's keys. */
  get(entry: WorldInfoEntry): string {
    const depth = entry.scanDepth ?? this.getDepth();
    if (depth > MAXIMUM_DEPTH) console.warn(`[WI] Invalid WI scan depth ${depth}. Truncating to ${MAXIMUM_DEPTH}`);
    // A negative depth counts as 0, which gives an empty text. A depth above the number of
    // messages gives all of them.
    const count = Math.max(0, depth);
    const text = this.texts.get(count) ?? this.messages.slice(0, count).join('\n');
    this.texts.set(count, text);
    return text;
  }

  matchKeys(text: string, key: string, { caseSensitive, matchWholeWords }: WorldInfoEntry): boolean {
    const { lowerCase, patterns } = this.about(text);
    const found = patterns.get(key);
    // False is a result too: only undefined means that the key has to be searched as plain text,
    // as with the invalid pattern "/(/".
    if (found !== undefined) return found;
    const place = caseSensitive ? text : lowerCase;
    const words = caseSensitive ? key : key.toLowerCase();
    // Keys with whitespace match anywhere, even with matchWholeWords: "black cat" is found in
    // "black cats".
    return matchWholeWords && !/\s/.test(words) ? hasWord(place, words) : place.includes(words);
  }

  /** How many keys of the entry are found. */
  getScore(entry: WorldInfoEntry): number {
    const keys = listKeys(entry.keys);
    if (!keys.length) return 0;
    const text = this.get(entry);
    const count = (some: string[]) => some.filter((key) => !key || this.matchKeys(text, key, entry)).length;
    const primary = count(keys);
    const secondaryKeys = listKeys(entry.keysecondary);
    const secondary = count(secondaryKeys);
    // With 2 primary keys and 1 of 2 secondary keys found, AND_ANY scores 3 but AND_ALL only 2.
    switch (entry.selectiveLogic ?? WorldInfoLogic.AND_ANY) {
      case WorldInfoLogic.AND_ANY:
        return primary + secondary;
      case WorldInfoLogic.AND_ALL:
        return secondary === secondaryKeys.length ? primary + secondary : primary;
      default:
        return primary;
    }
  }

  private async search(text: string, patterns: Map<string, RegExp>): Promise<void> {
    if (!patterns.size) return;
    const found = await testUntrustedPatterns(text, [...patterns.values()]);
    const searched = this.about(text);
    // The keys and values of a map come in the same order, so the index joins each result to its
    // key. Anything but true counts as not found.
    for (const [index, key] of [...patterns.keys()].entries()) searched.patterns.set(key, found[index] === true);
  }

  private about(text: string): Searched {
    const known = this.searched.get(text);
    if (known) return known;
    const made = { lowerCase: text.toLowerCase(), patterns: new Map() };
    this.searched.set(text, made);
    return made;
  }
}

/** Files may contain anything here: only texts are kept. */
export function listKeys(keys: unknown): string[] {
  return Array.isArray(keys) ? keys.filter((key) => typeof key === 'string') : [];
}

const WORD = /\w/;

/** Words consist of ASCII letters, digits and "_". */
function hasWord(text: string, word: string): boolean {
  const isPart = (index: number) => WORD.test(text.charAt(index));
  for (let start = text.indexOf(word); start >= 0; start = text.indexOf(word, start + 1)) {
    if (!isPart(start - 1) && !isPart(start + word.length)) return true;
    // An empty word is found even at the end of the text, and indexOf would return that place
    // forever.
    if (start >= text.length) return false;
  }
  return false;
}
