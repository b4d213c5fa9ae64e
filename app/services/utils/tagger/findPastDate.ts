import type { ParsedResult } from 'chrono-node';
import nlp from 'compromise';
import { type DateQuestion, parseDates } from './parseDates.ts';

/** The first day before today in a text. Used to search memories. */
export function findPastDate({ now = new Date(), ...question }: DateQuestion): Date | null {
  const today = new Date(now).setHours(0, 0, 0, 0);
  const { words, dates } = parseDates({ now, ...question }, false);
  const found = dates.filter((result) => !isFutureWeekday(words, result));
  return found.map(({ start }) => start.date()).find((date) => date.getTime() < today) ?? null;
}

/** "On Thursday" is a past day only if its sentence has a verb in the past tense. */
function isFutureWeekday(text: string, { start, text: words, index }: ParsedResult): boolean {
  const isBare = start.isCertain('weekday') && !start.isCertain('day') && !/\b(last|past|previous)\b/i.test(words);
  if (!isBare) return false;
  const before = text.slice(0, index).split(SENTENCE_END).at(-1) ?? '';
  const after = text.slice(index).split(SENTENCE_END)[0] ?? '';
  return !nlp(before + after).has('#PastTense');
}

const SENTENCE_END = /[.!?\n]/;
