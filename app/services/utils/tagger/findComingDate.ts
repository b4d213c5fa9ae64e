import { readTime, type TimeQuestion } from './time/readTime.ts';

/** The moment that a text means, or null if it has no clock time or isn't sure. */
export function findComingDate(question: TimeQuestion): Date | null {
  const time = readTime(question);
  return time && !time.isWholeDay ? time.start : null;
}
