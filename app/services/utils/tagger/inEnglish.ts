import { TIME_WORDS, type TimeWords } from './TIME_WORDS.ts';

const WEEKDAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];
const MONTHS = [
  ...['January', 'February', 'March', 'April', 'May', 'June'],
  ...['July', 'August', 'September', 'October', 'November', 'December'],
];

const PART = '(morning|afternoon|evening)';
const UNIT = '(?:hours|minutes|days)';

/** Converts to the 24-hour clock. */
function clock(part: string, hour: string, minutes: string): string {
  if (part === 'evening' && hour === '12') return `at 0:${minutes}`;
  const isLate = part === 'morning' ? false : Number(hour) < 12 && (part === 'afternoon' || Number(hour) > 4);
  return `at ${Number(hour) + (isLate ? 12 : 0)}:${minutes}`;
}

const dayOf = (month: string, day: string) => `${day} ${MONTHS[Number(month) - 1] ?? month}`;

/** Convert the signs of `TIME_WORDS` with their numbers into English, in this order. */
const FORMS: [pattern: RegExp, written: (...groups: string[]) => string][] = [
  [/\bin (\d+) oclock\b/g, (hours) => `in ${hours} hours`],
  [/\b(\d+) hours half\b/g, (hours) => `${hours} hours 30 minutes`],
  [/\b(\d+) oclock (later|ago)\b/g, (hours, side) => `${hours} hours ${side}`],
  [/\bhalf-to (\d+)/g, (hour) => `${Number(hour) - 1 || 12}:30`],
  [/\bquarter-to (\d+)(?: oclock)?/g, (hour) => `${Number(hour) - 1 || 12}:45`],
  [/\bquarter-past (\d+)/g, (hour) => `${hour}:15`],
  [/\b(\d+)(?: oclock)? less (\d\d?)\b/g, (hour, minutes) => `${Number(hour) - 1 || 12}:${60 - Number(minutes)}`],
  [/\b(\d+)(?: oclock)? half\b/g, (hour) => `${hour}:30`],
  [/\b(\d+) oclock (\d\d?) minutes ago\b/g, (hour, minutes) => `${Number(hour) - 1 || 12}:${60 - Number(minutes)}`],
  [/\b(\d+) oclock (\d+)(?: minutes)?\b/g, (hour, minutes) => `${hour}:${minutes.padStart(2, '0')}`],
  [/\b(\d+) oclock\b/g, (hour) => `${hour}:00`],
  [/\bat (\d+)[. ](\d\d)\b/g, (hour, minutes) => `at ${hour}:${minutes}`],
  [new RegExp(`\\bat (\\d+)(?![\\d:/.]\\d|\\d| ${UNIT})`, 'g'), (hour) => `${hour}:00`],
  [new RegExp(`(?<![:\\d])(\\d+) ${PART}`, 'g'), (hour, part) => `${hour}:00 ${part}`],
  [new RegExp(`${PART} (?:at )?(\\d+):(\\d\\d)`, 'g'), clock],
  [new RegExp(`\\b(\\d+):(\\d\\d) ${PART}`, 'g'), (hour, minutes, part) => clock(part, hour, minutes)],
  [/\btoday evening\b/g, () => 'tonight'],
  [/\bday-no (\d+) month-no (\d+)/g, (day, month) => dayOf(month, day)],
  [/\b(\d+) month-no (\d+)(?: day-no)?/g, dayOf],
  [new RegExp(`(\\d) de (${MONTHS.join('|')})`, 'g'), (day, month) => `${day} ${month}`],
  [/\b(\d\d?)[./](\d\d?)(?=[./]\d{4}|[^\d:./]|$)/g, (day, month) => dayOf(month, day)],
  [new RegExp(`\\bday-no (\\d+ (?:${MONTHS.join('|')}))`, 'g'), (date) => date],
  [/\bday-no (\d+)|\b(\d+) ?day-no\b/g, (before, behind) => `on the ${before ?? behind}th,`],
  [new RegExp(`\\bago (\\d+ ${UNIT})`, 'g'), (time) => `${time} ago`],
  [
    new RegExp(`(?:\\bin )?\\b(\\d+ ${UNIT})(?: (\\d+ minutes))?(?: later)?(?! ago)\\b`, 'g'),
    (time, more) => `in ${[time, more].filter(Boolean).join(' ')}`,
  ],
  [
    new RegExp(`\\b(${WEEKDAYS.join('|')}) last\\b|\\blast week (${WEEKDAYS.join('|')})`, 'g'),
    (a, b) => `last ${a ?? b}`,
  ],
];

type Reader = (text: string) => string;
const readers = new Map<string, Reader>();

/** Translates the usual words for dates and times into English. The other words stay. */
export function inEnglish(text: string, language: string): string {
  const words = TIME_WORDS[language];
  if (!words) return text;
  const read = readers.get(language) ?? makeReader(words);
  readers.set(language, read);
  return FORMS.reduce(
    (result, [pattern, written]) => result.replace(pattern, (_, ...groups) => written(...groups)),
    read(text),
  );
}

function makeReader({ words, weekdays, months = '', numbers = '', isJoined }: TimeWords): Reader {
  const whole = (pattern: string) => (isJoined ? `(?:${pattern})` : `(?<!\\p{L})(?:${pattern})(?!\\p{L})`);
  const named = (list: string, names: string[]): TimeWords['words'] =>
    list.split(' ').flatMap((word, index) => (word ? [[names[index] ?? '', word.replaceAll('_', ' ')]] : []));
  const signs = [...named(weekdays, WEEKDAYS), ...named(months, MONTHS), ...words];
  const sign = new RegExp(whole(signs.map(([, word]) => `(${word})`).join('|')), 'giu');
  // Longer numbers come first, because some begin with a shorter one.
  const counts = named(
    numbers,
    Array.from({ length: 12 }, (_, index) => `${index + 1}`),
  ).reverse();
  const count = counts.map(([, word]) => `(${word})`).join('|');
  const counted = new RegExp(
    `(?<=\\b(?:at|half-to|quarter-to|quarter-past) )${whole(count)}|${whole(count)}(?= *(?:oclock|hours|minutes|days|morning|evening)\\b)`,
    'giu',
  );
  const nameOf = (list: TimeWords['words'], groups: unknown[]) =>
    list[groups.findIndex((group) => typeof group === 'string') % list.length]?.[0] ?? '';
  return (text) =>
    text
      .normalize('NFKC')
      // Languages without spaces write the month first.
      .replace(/\b(\d\d?)\/(\d\d?)\b/g, isJoined ? ' $1 month-no $2 day-no ' : '$&')
      .replace(sign, (_, ...groups) => ` ${nameOf(signs, groups)} `)
      .replace(/ +/g, ' ')
      .replace(counted, (_, ...groups) => `${nameOf(counts, groups)} `)
      .replace(/ +/g, ' ');
}
