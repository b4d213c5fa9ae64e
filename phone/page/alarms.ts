import type { ShownNotice } from '../ports/notices.ts';

/** Alarms and timers ring until they are answered. */
export const isAlarm = ({ category }: ShownNotice) => category === 'alarm';

/** These notices stay until the user answers them. Reminders of events ring only for a moment. */
export const awaitsAnswer = (notice: ShownNotice) => isAlarm(notice) || notice.category === 'event';

/** Alarms and reminders show their time, because the user may see them late. */
export function bodyOf(notice: ShownNotice): string | undefined {
  const { body, time } = notice;
  if (time === undefined || !awaitsAnswer(notice)) return body;
  const isToday = new Date(time).toDateString() === new Date().toDateString();
  const language = document.documentElement.lang || undefined;
  return new Date(time).toLocaleString(language, { dateStyle: isToday ? undefined : 'full', timeStyle: 'short' });
}
