import { format, formatDistanceToNow, isThisYear, isToday } from 'date-fns';
import { messageOf } from './errors.ts';

const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
const MONTH = 30 * DAY;

/** "5 minutes ago" for today, else the date and time, with the year when it isn't this one. */
export function humaniseDate(date: Date | number): string {
  try {
    if (isToday(date)) return formatDistanceToNow(date, { addSuffix: true });
    return format(date, isThisYear(date) ? 'MMMM do, h:mm a' : 'MMMM do, yyyy, h:mm a');
  } catch (error) {
    return asItStands(error, date);
  }
}

/** Less than nothing, as between two clocks that differ, counts as nothing. */
export function humaniseDuration(seconds: number): string {
  if (!Number.isFinite(seconds)) return asItStands(new RangeError('Invalid duration'), seconds);
  if (seconds < MINUTE) return `${Math.max(0, Math.round(seconds))}s`;
  return largestUnit(seconds);
}

/** Of the absolute value, in months of 30 days from there on. */
export function getHumanFriendlyTimeInterval(seconds: number): string {
  const length = Math.abs(seconds);
  return length < MONTH ? humaniseDuration(length) : `${Math.floor(length / MONTH)} months`;
}

function largestUnit(seconds: number): string {
  if (seconds < HOUR) return `${Math.floor(seconds / MINUTE)} minutes`;
  if (seconds < DAY) return `${Math.floor(seconds / HOUR)} hours`;
  return `${Math.floor(seconds / DAY)} days`;
}

/** "1 minute 1.50 seconds" */
export function formatTimeMs(ms: number): string {
  const hours = Math.floor(ms / 3_600_000);
  const minutes = Math.floor((ms / 60_000) % 60);
  const seconds = (ms / 1000) % 60;
  const parts: string[] = [];
  if (hours > 0) parts.push(`${hours} ${hours === 1 ? 'hour' : 'hours'}`);
  if (minutes > 0) parts.push(`${minutes} ${minutes === 1 ? 'minute' : 'minutes'}`);
  if (seconds > 0 || !parts.length) parts.push(`${seconds.toFixed(2)} ${seconds === 1 ? 'second' : 'seconds'}`);
  return parts.join(' ');
}

/** Made once: long lists ask for hundreds of dates. */
let monthNames: Intl.DateTimeFormat | undefined;

/** "March 3, 2025", the month in the phone's language. */
export function getHumanReadableDate(date: Date | number): string {
  try {
    monthNames ??= new Intl.DateTimeFormat(undefined, { month: 'long' });
    const day = new Date(date);
    return `${monthNames.format(day)} ${day.getDate()}, ${day.getFullYear()}`;
  } catch (error) {
    return asItStands(error, date);
  }
}

function asItStands(error: unknown, value: Date | number): string {
  console.warn(`${messageOf(error)} - ${value}`);
  return String(value);
}
