import type { ParsedResult } from 'chrono-node';
import * as english from 'chrono-node/en';
import { inEnglish } from './inEnglish.ts';
import { ENDS, spellTimes } from './spellTimes.ts';

export interface DateQuestion {
  text: string;
  /** Language of the interface. English is always understood too. */
  language?: string;
  now?: Date;
}

/** "On the 18th", but not "on the 3rd floor". */
const BARE_DAY = new RegExp(
  `\\b(on|by|for|until) (?:the )?(\\d\\d?)(?:st|nd|rd|th)(?:(?=\\s*(?:at|noon)\\b)|${ENDS})`,
  'gi',
);

export interface FoundDates {
  /** The text in which the dates were found. */
  words: string;
  dates: ParsedResult[];
}

/** All dates and times in a text, in the user's language or in English: the one with the longer matches. */
export function parseDates({ text, language = 'en', now = new Date() }: DateQuestion, isComing: boolean): FoundDates {
  const read = (original: string): FoundDates => {
    const dated = original.replace(BARE_DAY, (_, before, day) => `${before} ${dateOf(Number(day), now, isComing)}`);
    const words = spellTimes(dated);
    return { words, dates: english.casual.parse(words, now, { forwardDate: isComing }) };
  };
  const [inEnglishItself, inOwnLanguage] = [read(text), read(inEnglish(text, language))];
  return lengthOf(inOwnLanguage) > lengthOf(inEnglishItself) ? inOwnLanguage : inEnglishItself;
}

const lengthOf = ({ dates }: FoundDates) => dates.reduce((length, { text }) => length + text.length, 0);

/** The nearest date with this day of the month, today included. */
function dateOf(day: number, now: Date, isComing: boolean): string {
  const step = isComing ? 1 : -1;
  const date = new Date(now.getFullYear(), now.getMonth(), now.getDate());
  for (let days = 0; days < 62 && date.getDate() !== day; days++) date.setDate(date.getDate() + step);
  return date.toLocaleDateString('en', { day: 'numeric', month: 'long', year: 'numeric' });
}
