import type { CalendarEvent } from '../../ports/calendar.ts';

/** The first start of an event after a moment. */
export function nextStart({ start, recurrence }: CalendarEvent, after: number): number | undefined {
  const first = new Date(start);
  if (first.getTime() > after) return first.getTime();
  if (!recurrence) return undefined;
  const { frequency, end = Number.POSITIVE_INFINITY } = recurrence;
  const interval = Math.max(1, Math.trunc(recurrence.interval) || 1);
  for (let steps = interval; ; steps += interval) {
    const date = new Date(first);
    // Adds steps in local time, because the clocks may change.
    if (frequency === 'monthly') date.setMonth(date.getMonth() + steps);
    else if (frequency === 'yearly') date.setFullYear(date.getFullYear() + steps);
    else date.setDate(date.getDate() + steps * (frequency === 'weekly' ? 7 : 1));
    const at = date.getTime();
    if (!(at <= end)) return undefined;
    // Skips months that don't have this day.
    const exists = !['monthly', 'yearly'].includes(frequency) || date.getDate() === first.getDate();
    if (at > after && exists) return at;
  }
}
