import { getStringHash } from '../../utils/getStringHash.ts';
import { differenceOf, type TextChange } from '../../utils/text.ts';
import type { ChatMessage } from './ChatState.ts';
import { joinMarks } from './Draft.ts';

/**
 * Hashes of the sentences of a text from outside, by which they are recognised later. So no words are kept after the user
 * has deleted them. The marks of each text are one line.
 */
export function marksOf(shared: string): string {
  const lines = linesOf(shared);
  // When a browser shares a page, it sends title and address: the user wants that address to be read.
  const foreign = lines.length > 2 ? lines : lines.filter((line) => !/^https?:\/\/\S+$/i.test(line));
  return marksOfAll(foreign);
}

/** Also marks addresses. */
export function marksOfAll(texts: readonly string[]): string {
  const sentences = texts.flatMap(sentencesOf);
  const marks = sentences.map(markOf);
  const [only = ''] = sentences;
  // The user may write before and behind a single sentence. It is found there by its beginning.
  return (marks.length === 1 ? [...marks, markOf(only.slice(0, BEGINNING)), ...marks] : marks).join(' ');
}

/** In letters. */
const BEGINNING = 8;
/** A shorter piece says nothing, but the user's own words may begin like it. */
const SHORTEST_PIECE = 3;
/** In letters. What is longer wasn't typed at one stroke. */
const LONG = 200;
const ADDRESS = /https?:\/\/|\bwww\./i;
const ONLY_ADDRESS = /^(?:https?:\/\/|www\.)[^\s，。！？]+$/i;
export const hasAddress = (text: string): boolean => ADDRESS.test(text);

/**
 * Adds the marks of what has come into a message field at one stroke, such as a pasted mail. A few words and an address
 * alone count as the user's: then the address is meant to be read, also if it stood in an earlier text.
 */
export function withPasted(marks: string, inserted: string): string {
  const text = inserted.trim();
  if (ONLY_ADDRESS.test(text)) return withoutMark(marks, markOf(text));
  const isForeign = text.length > LONG || /[\r\n]/.test(text) || hasAddress(text);
  return isForeign ? joinMarks(marks, marksOfAll([text])) : marks;
}

function withoutMark(marks: string, mark: string): string {
  const { texts } = textsOf(marks);
  if (!texts.some(({ known }) => known.has(mark))) return marks;
  const left = texts.map(({ all, isSingle }) =>
    isSingle && all[0] === mark ? '' : all.filter((other) => other !== mark).join(' '),
  );
  return joinMarks(...left);
}

/**
 * A text from outside stays one when the user changes something in it, such as a name. Only what is typed before or behind
 * one of its lines is the user's.
 */
export function withChanged(marks: string, { before, after, inserted, goesOn }: TextChange): string {
  if (!marks) return marks;
  const { start, end, added } = differenceOf(before, after);
  const lineStart = before.lastIndexOf('\n', start - 1) + 1;
  const lineEnd = before.indexOf('\n', end);
  const touched = foreignParts(before.slice(lineStart, lineEnd < 0 ? undefined : lineEnd), marks)
    .map(([first, last]) => [first + lineStart, last + lineStart] as const)
    .filter(([first, last]) => first <= end && last >= start);
  // Who types a sentence means it, also if it stood in an earlier text.
  if (!touched.length) return inserted ? withoutMark(marks, markOf(sentenceAt(after, start + added.length))) : marks;
  const [from, to] = [touched[0]?.[0] ?? start, touched.at(-1)?.[1] ?? end];
  const head = before.slice(from, start).trimStart();
  const tail = before.slice(end, to).trimEnd();
  // An "e" typed before "error" looks like one behind its first letter.
  const isBefore = after.endsWith(before.slice(from).trimStart());
  const changed = head && tail ? head + added + tail : head || tail;
  const left = isBefore ? before.slice(from, to) : changed;
  if (left.trim().length < SHORTEST_PIECE) return marks;
  // What stood there only between two letters needs no marks: in a long text they would soon be megabytes.
  const between = `\n${marksOfAll([before.slice(from, to)])}`;
  const kept = goesOn && marks.endsWith(between) ? marks.slice(0, -between.length) : marks;
  return joinMarks(kept, marksOfAll([left]));
}

/** The part of a message that the user has written: agents must not act on the words of a text from outside. */
export function ownWords(entry: Pick<ChatMessage, 'message' | 'displayMsg'>, marks = ''): string {
  // In a translated message only the original shows whose words they are.
  const said = sentencesOf(entry.displayMsg ?? entry.message);
  const texts = textsOf(marks);
  const own = said.flatMap((sentence) => ownParts(sentence, texts).map((part) => sentence.slice(...part)));
  return own.join('\n') === said.join('\n') ? entry.message : own.join('\n');
}

/** The sentence that ends at or after this place. */
function sentenceAt(text: string, place: number): string {
  const start = text.lastIndexOf('\n', place - 1) + 1;
  const before = sentencesOf(text.slice(start, place)).at(-1) ?? '';
  const end = text.indexOf('\n', place);
  const line = text.slice(start, end < 0 ? undefined : end);
  return sentencesOf(line.slice(line.lastIndexOf(before, place - start)))[0] ?? '';
}

/** Begin and end of a part of a text. */
type Part = [number, number];

/** What came from outside, with the blanks around it. */
function foreignParts(line: string, marks: string): Part[] {
  const parts: Part[] = [];
  let [foreignFrom, end] = [0, 0];
  for (const sentence of sentencesOf(line)) {
    const start = line.indexOf(sentence, end);
    end = start + sentence.length;
    for (const [from, to] of ownParts(sentence, textsOf(marks))) {
      parts.push([foreignFrom, start + from]);
      foreignFrom = start + to;
    }
  }
  parts.push([foreignFrom, line.length]);
  return parts.filter((part) => line.slice(...part).trim());
}

interface MarkedText {
  all: readonly string[];
  known: ReadonlySet<string>;
  first: string;
  last: string;
  isSingle: boolean;
}

interface MarkedTexts {
  texts: readonly MarkedText[];
  /** Those of a single sentence, by the hash of its beginning. */
  singles: ReadonlyMap<number, readonly MarkedText[]>;
}

/** The last marks that were read: all messages of a chat need the same, and each typed letter. */
let read: MarkedTexts & { marks: string } = { marks: '', texts: [], singles: new Map() };

function textsOf(marks: string): MarkedTexts {
  if (marks === read.marks) return read;
  const singles = new Map<number, MarkedText[]>();
  const texts = linesOf(marks).map((line) => {
    const all = line.split(' ');
    const [first = '', second = ''] = all;
    const last = all.at(-1) ?? '';
    const isSingle = all.length === 3 && first === last && lengthOf(second) === Math.min(BEGINNING, lengthOf(first));
    const text = { all, known: new Set(all), first, last, isSingle };
    const beginning = hashOf(second);
    if (isSingle) singles.set(beginning, [...(singles.get(beginning) ?? []), text]);
    return text;
  });
  read = { marks, texts, singles };
  return read;
}

/** Where the user's own words are in a sentence: they may stand before and behind texts from outside. */
function ownParts(sentence: string, marked: MarkedTexts, part: Part = [0, sentence.length]): Part[] {
  const mark = markOf(sentence.slice(...part));
  if (marked.texts.some(({ known }) => known.has(mark))) return [];
  // A longer text may contain a shorter one.
  const [found] = placesOf(marked, sentence, part).sort((a, b) => b[1] - b[0] - (a[1] - a[0]));
  if (!found) return [part];
  const left: Part[] = [
    [part[0], found[0]],
    [found[1], part[1]],
  ];
  return left
    .map((rest) => trimmed(sentence, rest))
    .filter(([from, to]) => from < to)
    .flatMap((rest) => ownParts(sentence, marked, rest));
}

function trimmed(text: string, [from, to]: Part): Part {
  const words = text.slice(from, to).trim();
  const start = text.indexOf(words, from);
  return [start, start + words.length];
}

/** Where texts from outside begin or end in this part, and where those of a single sentence stand. */
function placesOf({ texts, singles }: MarkedTexts, sentence: string, [from, to]: Part): Part[] {
  const places: Part[] = [];
  const addIfAt = (start: number, mark: string) => {
    const end = start + lengthOf(mark);
    if (end - start < SHORTEST_PIECE || start < from || end > to) return;
    if (markOf(sentence.slice(start, end)) === mark) places.push([start, end]);
  };
  for (const { first, last } of texts) {
    addIfAt(from, last);
    addIfAt(to - lengthOf(first), first);
  }
  // All at once: the sentence may be a long line of code.
  for (let start = from; singles.size && start + BEGINNING <= to; start++) {
    const begun = singles.get(getStringHash(sentence.slice(start, start + BEGINNING))) ?? [];
    for (const { first } of begun) addIfAt(start, first);
  }
  return places;
}

const split = (text: string, at: RegExp) =>
  text
    .split(at)
    .map((part) => part.trim())
    .filter(Boolean);

// A message field makes line feeds of all line ends.
const linesOf = (text: string) => split(text, /[\r\n]+/);
/** Sentences are marked one by one, because the user may change some of them. */
const sentencesOf = (text: string) => split(text, /[\r\n]+|(?<=[.!?:;])\s+|(?<=[。！？])/);

const markOf = (sentence: string) => `${sentence.length}:${getStringHash(sentence).toString(36)}`;
const lengthOf = (mark: string) => Number.parseInt(mark, 10);
const hashOf = (mark: string) => Number.parseInt(mark.slice(mark.indexOf(':') + 1), 36);
