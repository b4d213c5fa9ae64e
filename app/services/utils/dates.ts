/*
 * Turns dates and durations into texts for the interface's language. English follows its own path,
 * with date-fns or texts put together here, while other languages go through `Intl`, directly or
 * by `formatUnit`. Durations are in seconds except in `formatTimeMs`. Dates and durations that
 * can't be formatted end in `unformatted`, which logs a warning and returns the plain value
 * instead of throwing.
 */
import { format, formatDistanceToNow, isThisYear, isToday } from 'date-fns';
import { interfaceLanguage } from '../../i18n/translation.ts';
import { messageOf } from './errors.ts';
import { formatUnit } from './numbers.ts';

/**
 * These are lengths in seconds.
 */
const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
const MONTH = 30 * DAY;

/** "5 minutes ago" for today, otherwise date and time. The current year is left out. */
export function humaniseDate(date: Date | number): string {
  // Both date-fns and `Intl` throw a RangeError for an invalid date, and a list showing one must
  // not fail because of it.
  try {
    const language = interfaceLanguage();
    if (language !== 'en') return isToday(date) ? distanceIn(language, date) : dateAndTimeIn(language, date);
    if (isToday(date)) return formatDistanceToNow(date, { addSuffix: true });
    return format(date, isThisYear(date) ? 'MMMM do, h:mm a' : 'MMMM do, yyyy, h:mm a');
  } catch (error) {
    return unformatted(error, date);
  }
}

/**
 * The difference is negative for the past, and its sign makes `Intl` choose between "ago" and
 * "in".
 */
function distanceIn(language: string, date: Date | number): string {
  const seconds = (Number(date) - Date.now()) / 1000;
  const distance = new Intl.RelativeTimeFormat(language, { numeric: 'auto' });
  const length = Math.abs(seconds);
  // With `numeric: 'auto'`, 0 seconds reads as the language's word for "now".
  if (length < MINUTE / 2) return distance.format(0, 'second');
  // Stops half a minute before the hour, because rounding would give "60 minutes" from there on:
  // 3,569 seconds are 59 minutes, 3,570 are 1 hour.
  if (length < HOUR - MINUTE / 2) return distance.format(Math.round(seconds / MINUTE), 'minute');
  return distance.format(Math.round(seconds / HOUR), 'hour');
}

/**
 * An undefined `year` is left out of the text, and also of the JSON that serves as the cache key,
 * so the forms with and without a year are cached apart.
 */
const dateAndTimeIn = (language: string, date: Date | number) =>
  dateFormat(language, {
    year: isThisYear(date) ? undefined : 'numeric',
    month: 'long',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
  }).format(date);

/** Pass 'en' for texts that a model reads. Negative durations, as between two different clocks, count as 0. */
export function humaniseDuration(seconds: number, language = interfaceLanguage()): string {
  // NaN and infinity would pass through the comparisons below to the largest unit.
  if (!Number.isFinite(seconds)) return unformatted(new RangeError('Invalid duration'), seconds);
  if (seconds < MINUTE) return formatUnit(Math.max(0, Math.round(seconds)), 'second', language, 'narrow');
  return largestUnit(seconds, language);
}

/** Like `humaniseDuration` for the absolute value. From 30 days on, in months. */
export function getHumanFriendlyTimeInterval(seconds: number, language = interfaceLanguage()): string {
  // The sign is dropped first, so the order in which two times were subtracted doesn't matter. 60
  // days give 2 months.
  const length = Math.abs(seconds);
  return length < MONTH ? humaniseDuration(length, language) : inUnit(length, MONTH, 'month', language);
}

function largestUnit(seconds: number, language: string): string {
  if (seconds < HOUR) return inUnit(seconds, MINUTE, 'minute', language);
  return seconds < DAY ? inUnit(seconds, HOUR, 'hour', language) : inUnit(seconds, DAY, 'day', language);
}

/**
 * Rounds down, so a unit counts only when it is complete: 9,000 seconds are 2.5 hours and give "2
 * hours".
 */
function inUnit(seconds: number, size: number, unit: string, language: string): string {
  const count = Math.floor(seconds / size);
  return language === 'en' ? `${count} ${unit}s` : formatUnit(count, unit, language);
}

/** "1 minute 1.50 seconds" */
export function formatTimeMs(ms: number): string {
  // Hours have no upper limit, as there are no days here: 90,000,000 ms give "25 hours".
  const hours = Math.floor(ms / 3_600_000);
  const minutes = Math.floor((ms / 60_000) % 60);
  const seconds = (ms / 1000) % 60;
  const parts: string[] = [];
  if (hours > 0) parts.push(countOf(hours, 'hour'));
  if (minutes > 0) parts.push(countOf(minutes, 'minute'));
  // Zero seconds are left out after a larger unit, but 0 ms still gives "0.00 seconds" rather than
  // an empty text.
  if (seconds > 0 || !parts.length) parts.push(countOf(seconds, 'second', 2));
  return parts.join(' ');
}

function countOf(count: number, unit: string, digits = 0): string {
  const language = interfaceLanguage();
  if (language !== 'en') return formatUnit(count, unit, language, 'long', digits);
  return `${count.toFixed(digits)} ${count === 1 ? unit : `${unit}s`}`;
}

/** "March 3, 2025" */
export function getHumanReadableDate(date: Date | number): string {
  try {
    return dateFormat(interfaceLanguage(), { dateStyle: 'long' }).format(date);
  } catch (error) {
    return unformatted(error, date);
  }
}

/** Cached, because long lists show hundreds of dates. */
const formats = new Map<string, Intl.DateTimeFormat>();

/**
 * The key depends on the order of the properties in `options`; another order only makes a second,
 * equal format.
 */
function dateFormat(language: string, options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  const key = language + JSON.stringify(options);
  const made = formats.get(key) ?? new Intl.DateTimeFormat(language, options);
  formats.set(key, made);
  return made;
}

function unformatted(error: unknown, value: Date | number): string {
  console.warn(`${messageOf(error)} - ${value}`);
  return String(value);
}
