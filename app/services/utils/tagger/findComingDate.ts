import type { ParsedResult } from 'chrono-node';
import { type DateQuestion, parseDates } from './parseDates.ts';

const MINUTE = 60_000;

/** The first date or time in a text. A time or weekday that has passed means the next one. */
export function findComingDate(question: DateQuestion): Date | null {
  const earliest = Number(question.now ?? Date.now()) - MINUTE;
  // Not "30 minutes before the meeting".
  const isComing = (found: ParsedResult) => !namesTime(found) || found.start.date().getTime() >= earliest;
  return firstOf(parseDates(question, true).dates.filter(isComing));
}

/** The same, but "10 minutes before" gives a time 10 minutes ago. */
export const findDate = (question: DateQuestion): Date | null => firstOf(parseDates(question, true).dates);

function firstOf([first, ...others]: ParsedResult[]): Date | null {
  if (!first) return null;
  if (namesDay(first) === namesTime(first)) return first.start.date();
  // Day and time may be separate: "On January 14, see the dentist at 6 pm".
  const other = others.find((one) => namesDay(one) === namesTime(first) && namesTime(one) === namesDay(first));
  const [day, time] = namesDay(first) ? [first, other] : [other ?? first, first];
  const date = day.start.date();
  if (time) date.setHours(time.start.get('hour') ?? 0, time.start.get('minute') ?? 0, 0, 0);
  return date;
}

const namesDay = ({ start }: ParsedResult) => start.isCertain('day') || start.isCertain('weekday');
const namesTime = ({ start }: ParsedResult) => start.isCertain('hour');
