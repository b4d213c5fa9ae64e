import * as english from 'chrono-node/en';

/** The first day before today that a text speaks of: memories are about the past. */
export function findPastDate(text: string, now = new Date()): Date | null {
  const today = new Date(now).setHours(0, 0, 0, 0);
  const found = english.casual.parse(text, now).map(({ start }) => start.date());
  return found.find((date) => date.getTime() < today) ?? null;
}
