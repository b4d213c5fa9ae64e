import * as english from 'chrono-node/en';

/** The first date or time that a text names. A time of day or a weekday that has passed means the next one. */
export function findComingDate(text: string, now = new Date()): Date | null {
  return english.casual.parseDate(text, now, { forwardDate: true });
}
