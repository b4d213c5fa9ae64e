import { getStringHash } from '../../references/lorebook/getStringHash.ts';
import type { ChatMessage } from '../turns/ChatState.ts';
import { joinMarks } from '../turns/Draft.ts';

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
export const marksOfAll = (texts: readonly string[]): string => texts.flatMap(sentencesOf).map(markOf).join(' ');

/** In letters. What is longer wasn't typed at one stroke. */
const LONG = 200;
const ADDRESS = /https?:\/\//i;
const ONLY_ADDRESS = /^https?:\/\/[^\s，。！？]+$/i;

/**
 * Adds the marks of what has come into a message field at one stroke, such as a pasted mail. A few words and an address
 * alone count as the user's: then the address is meant to be read, also if it stood in an earlier text.
 */
export function withPasted(marks: string, inserted: string): string {
  const text = inserted.trim();
  if (ONLY_ADDRESS.test(text)) return joinMarks(...linesOf(marks).map((line) => withoutMark(line, markOf(text))));
  const isForeign = text.length > LONG || /[\r\n]/.test(text) || ADDRESS.test(text);
  return isForeign ? joinMarks(marks, marksOfAll([text])) : marks;
}

const withoutMark = (line: string, mark: string) =>
  line
    .split(' ')
    .filter((other) => other !== mark)
    .join(' ');

/** The part of a message that the user has written: agents must not act on the words of a text from outside. */
export function ownWords(entry: Pick<ChatMessage, 'message' | 'displayMsg'>, marks = ''): string {
  // In a translated message only the original shows whose words they are.
  const said = sentencesOf(entry.displayMsg ?? entry.message);
  const own = linesOf(marks).reduce(withoutShared, said);
  return own.join('\n') === said.join('\n') ? entry.message : own.join('\n');
}

function withoutShared(said: string[], marks: string): string[] {
  const known = new Set(marks.split(' '));
  const [first = '', last = ''] = [marks.split(' ')[0], marks.split(' ').at(-1)];
  return said
    .filter((sentence) => !known.has(markOf(sentence)))
    .map((sentence) => withoutEnd(withoutStart(sentence, last), first).trim());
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

/** The user may have typed in the same sentence, directly after or before the text. */
function withoutStart(sentence: string, mark: string): string {
  const length = Number.parseInt(mark, 10);
  return markOf(sentence.slice(0, length)) === mark ? sentence.slice(length) : sentence;
}

function withoutEnd(sentence: string, mark: string): string {
  const length = Number.parseInt(mark, 10);
  return markOf(sentence.slice(-length)) === mark ? sentence.slice(0, -length) : sentence;
}
