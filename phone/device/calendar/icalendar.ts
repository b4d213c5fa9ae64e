import type { CalendarEvent } from '../../ports/calendar.ts';
import { describeZone, ownZone, shownAt, wallTime } from './timeZone.ts';

export type Attendee = { email: string; name: string; status: string; type: string; role: string };

const LONGEST_LINE = 75;
const HALF_DAY_MS = 12 * 60 * 60 * 1000;
const FREQUENCIES = ['DAILY', 'WEEKLY', 'MONTHLY', 'YEARLY'];

/** Converts an event to an iCalendar file, which other calendar programs can import. */
export function icalendarOf(id: string, event: CalendarEvent, attendees: Attendee[], now: number): string {
  const { type, write, zone } = timesOf(event);
  const lines = [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Veyra//Veyra//EN',
    ...zone,
    'BEGIN:VEVENT',
    `UID:${id}@veyra`,
    `DTSTAMP:${momentOf(now)}`,
    `DTSTART${type}:${write(event.start)}`,
    // The end date is exclusive, so all-day events end on the next day.
    `DTEND${type}:${event.allDay ? dayFrom(event.end, 1) : write(event.end)}`,
    `SUMMARY:${escaped(event.title)}`,
    ...(event.notes ? [`DESCRIPTION:${escaped(event.notes)}`] : []),
    ...ruleOf(event),
    ...attendees.map(({ name, email }) => `ATTENDEE;CN="${name.replace(/["\r\n]/g, '')}":mailto:${oneLine(email)}`),
    ...event.alarms.flatMap(({ relativeOffset }) => [
      'BEGIN:VALARM',
      'ACTION:DISPLAY',
      `DESCRIPTION:${escaped(event.title)}`,
      `TRIGGER:${relativeOffset < 0 ? '-' : ''}PT${Math.abs(Math.round(relativeOffset))}M`,
      'END:VALARM',
    ]),
    'END:VEVENT',
    'END:VCALENDAR',
  ];
  return lines.map((line) => `${folded(line)}\r\n`).join('');
}

/** Repeated events are written with a time zone, so that they keep their local time when the clocks change. */
function timesOf({ allDay, recurrence, start }: CalendarEvent): {
  type: string;
  write(at: number): string;
  zone: string[];
} {
  if (allDay) return { type: ';VALUE=DATE', write: dayFrom, zone: [] };
  const zone = recurrence && ownZone();
  if (!zone) return { type: '', write: momentOf, zone: [] };
  return { type: `;TZID=${zone}`, write: wallTime, zone: describeZone(zone, start) };
}

function ruleOf({ recurrence, allDay }: CalendarEvent): string[] {
  if (!recurrence) return [];
  const frequency = recurrence.frequency.toUpperCase();
  if (!FREQUENCIES.includes(frequency)) throw new Error(`An event can't repeat "${recurrence.frequency}"`);
  const interval = Math.max(1, Math.trunc(recurrence.interval) || 1);
  const until = recurrence.end
    ? `;UNTIL=${allDay ? dayOf(recurrence.end - HALF_DAY_MS) : momentOf(recurrence.end)}`
    : '';
  return [`RRULE:FREQ=${frequency};INTERVAL=${interval}${until}`];
}

const momentOf = (at: number) => `${shownAt(at, 0)}Z`;

/** The day that begins with this midnight, also where this machine's zone isn't the user's. */
const dayFrom = (midnight: number, laterBy = 0) => dayOf(midnight + HALF_DAY_MS, laterBy);

function dayOf(at: number, laterBy = 0): string {
  const day = new Date(at);
  day.setDate(day.getDate() + laterBy);
  return [day.getFullYear(), day.getMonth() + 1, day.getDate()].map((part) => String(part).padStart(2, '0')).join('');
}

const escaped = (text: string) => text.replace(/[\\;,]/g, (letter) => `\\${letter}`).replace(/\r\n|\r|\n/g, '\\n');
const oneLine = (text: string) => text.replace(/[\r\n]/g, '');

/** Splits lines after 75 bytes, but never inside a character. */
function folded(line: string): string {
  let text = '';
  let length = 0;
  for (const letter of line) {
    const size = Buffer.byteLength(letter);
    if (length + size > LONGEST_LINE) {
      text += '\r\n ';
      length = 1;
    }
    text += letter;
    length += size;
  }
  return text;
}
