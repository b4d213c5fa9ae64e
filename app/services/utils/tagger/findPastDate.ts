import type { ParsedResult } from 'chrono-node';
import nlp from 'compromise';
import { type DateQuestion, parseDates } from './parseDates.ts';

/** The first day before today that a text speaks of: memories are about the past. */
export function findPastDate({ now = new Date(), ...question }: DateQuestion): Date | null {
  const today = new Date(now).setHours(0, 0, 0, 0);
  const { words, dates } = parseDates({ now, ...question }, false);
  const found = dates.filter((result) => !isWeekdayToCome(words, result));
  return found.map(({ start }) => start.date()).find((date) => date.getTime() < today) ?? null;
}

/** "On Thursday" is a day of the past only where something happened on it. */
function isWeekdayToCome(text: string, { start, text: words, index }: ParsedResult): boolean {
  const isBare = start.isCertain('weekday') && !start.isCertain('day') && !/\b(last|past|previous)\b/i.test(words);
  if (!isBare) return false;
  const before = text.slice(0, index).split(SENTENCE_END).at(-1) ?? '';
  const behind = text.slice(index).split(SENTENCE_END)[0] ?? '';
  return !nlp(before + behind).has('#PastTense');
}

const SENTENCE_END = /[.!?\n]/;
