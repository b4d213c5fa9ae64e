import type { ParsedResult } from 'chrono-node';
import { type DateQuestion, parseDates } from './parseDates.ts';

/** The first date or time that a text names. A time of day or a weekday that has passed means the next one. */
export function findComingDate(question: DateQuestion): Date | null {
  const [first, ...others] = parseDates(question, true).dates;
  if (!first) return null;
  if (namesDay(first) === namesTime(first)) return first.start.date();
  // "On January 14, see the dentist at 6 pm": day and time may stand apart.
  const other = others.find((one) => namesDay(one) === namesTime(first) && namesTime(one) === namesDay(first));
  const [day, time] = namesDay(first) ? [first, other] : [other ?? first, first];
  const date = day.start.date();
  if (time) date.setHours(time.start.get('hour') ?? 0, time.start.get('minute') ?? 0, 0, 0);
  return date;
}

const namesDay = ({ start }: ParsedResult) => start.isCertain('day') || start.isCertain('weekday');
const namesTime = ({ start }: ParsedResult) => start.isCertain('hour');
