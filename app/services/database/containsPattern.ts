import { normaliseForSearch } from '../utils/text.ts';

/** SQLite refuses patterns of more than 50,000 bytes. */
const MAX_BYTES = 40_000;

/** Code points that `normaliseForSearch` changes: digits, Latin, Greek, Cyrillic, and full-width forms. */
const RANGES: [first: number, last: number][] = [
  [0x30, 0x39],
  [0x41, 0x17f],
  [0x1a0, 0x1b0],
  [0x386, 0x45f],
  [0x1e9e, 0x1ef9],
  [0xff10, 0xff5a],
];

let table: Map<string, string> | undefined;

/** All letters that `normaliseForSearch` turns into this one, as the inside of a GLOB character class. */
function formsOf(letter: string): string | undefined {
  if (!table) {
    const codes = new Map<string, number[]>();
    for (const [first, last] of RANGES) {
      for (let code = first; code <= last; code++) {
        const form = String.fromCodePoint(code);
        if (/[\p{L}\p{N}]/u.test(form))
          codes.set(normaliseForSearch(form), [...(codes.get(normaliseForSearch(form)) ?? []), code]);
      }
    }
    table = new Map([...codes].map(([form, all]) => [form, toRanges(all)]));
  }
  return table.get(letter);
}

/** Ranges keep the pattern short. Takes code points in rising order. */
function toRanges(codes: readonly number[]): string {
  const ranges: [first: number, last: number][] = [];
  for (const code of codes) {
    const range = ranges.at(-1);
    if (range && range[1] === code - 1) range[1] = code;
    else ranges.push([code, code]);
  }
  const sign = String.fromCodePoint;
  return ranges.map(([first, last]) => (last > first ? `${sign(first)}-${sign(last)}` : sign(first))).join('');
}

/**
 * A GLOB pattern for all texts that contain this one, ignoring case, accents and width: LIKE would ignore the case of
 * ASCII letters only. "%" and "_" are wildcards.
 */
export function containsPattern(text: string): string {
  let pattern = '';
  for (const character of normaliseForSearch(text)) {
    const next = pattern + inAnyForm(character);
    if (new TextEncoder().encode(next).length > MAX_BYTES) break;
    pattern = next;
  }
  return `*${pattern}*`;
}

function inAnyForm(character: string): string {
  if (character === '%') return '*';
  if (character === '_') return '?';
  if (/[*?[]/.test(character)) return `[${character}]`;
  const forms = formsOf(character);
  return forms ? `[${forms}]` : character;
}
