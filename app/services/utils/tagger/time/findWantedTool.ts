import { findTimes } from './findTimes.ts';
import { namesTime } from './isMostlyTime.ts';
import { languageOf, readTime, signsOf, type TimeQuestion } from './readTime.ts';

/** What a text seems to ask for, in any language. "Me desperté a las 7" seems so too: this is only good for a warning. */
export function findWantedTool(question: TimeQuestion): 'set-alarm' | 'set-timer' | null {
  // English has better patterns for it.
  if (languageOf(question) === 'en') return null;
  const signs = signsOf(question);
  const has = (wanted: string) => signs.some(({ code, value }) => code === wanted && value !== 1);
  if (has('T')) return 'set-timer';
  if (has('A') || ((has('K') || has('R')) && namesTime(question))) return 'set-alarm';
  // "Tell me at 7", but not "Tell me today's news".
  return signs.some(({ code }) => code === 'R') && readTime(question)?.isWholeDay === false ? 'set-alarm' : null;
}

/** "Remind me at 11 to call the bank", not "wake me" nor "set an alarm", which say nothing of what it is for. */
export const wantsReminder = (question: TimeQuestion): boolean =>
  signsOf(question).find(({ code }) => 'KAR'.includes(code))?.code === 'R';

/** Whether a text asks for two alarms, reminders or timers, each with its own time. */
export function hasTwoWishes(question: TimeQuestion): boolean {
  const signs = signsOf(question);
  const wishes = signs.flatMap(({ code, value }, at) => ('KRAT'.includes(code) && value !== 1 ? [at] : []));
  const times = findTimes(signs).flatMap(({ clock, from }) => (clock ? [from] : []));
  return wishes.some((first, index) => {
    const second = wishes[index + 1] ?? first;
    const isBetween = (at: number) => at > first && at < second;
    return times.some(isBetween) && times.some((at) => !isBetween(at));
  });
}
