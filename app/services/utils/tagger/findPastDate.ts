import nlp from 'compromise';
import { findDay } from './time/days.ts';
import { findTimes } from './time/findTimes.ts';
import { signsOf, type TimeQuestion } from './time/readTime.ts';

/** The first day before today in a text. Used to search memories. */
export function findPastDate(question: TimeQuestion): Date | null {
  const { text, now = new Date() } = question;
  const signs = signsOf(question);
  for (const { from, to, days, isPast, severalDays } of findTimes(signs)) {
    const isBareWeekday = !isPast && signs.slice(from, to).every(({ code }) => !'BDEGMJU'.includes(code));
    const place = signs[from]?.from ?? 0;
    if (!days.length || (isBareWeekday && /[a-z]/i.test(text) && !isTold(text, place))) continue;
    // Of "last week" the day that is a week ago.
    const date = findDay(days, now, severalDays === 7 ? -7 : -1, -1);
    if (date) return date;
  }
  return null;
}

/** "On Thursday" is a past day only if its sentence has a verb in the past tense. */
function isTold(text: string, place: number): boolean {
  const before = text.slice(0, place).split(SENTENCE_END).at(-1) ?? '';
  const after = text.slice(place).split(SENTENCE_END)[0] ?? '';
  return nlp(before + after).has('#PastTense');
}

const SENTENCE_END = /[.!?\n]/;
