import { usersLanguage } from '../../../i18n/translation.ts';
import { BackgroundWorker } from '../BackgroundWorker.ts';
import type * as operations from './taggerOperations.ts';
import type { MeantTime, TimeQuestion } from './time/readTime.ts';

const tagger = new BackgroundWorker<typeof operations>(
  () => new Worker(new URL('./tagger.worker.ts', import.meta.url), { type: 'module' }),
  () => import('./taggerOperations.ts'),
);

/** Analyses texts in a worker. The first call takes half a second longer, because the word lists are loaded. */
export const askTagger = tagger.call.bind(tagger) as typeof tagger.call;

/** The coming day or time that a text means, in the user's language or in English. It may complete an open wish. */
export const askForTime = (text: string, more: Pick<TimeQuestion, 'said' | 'wishAt'> = {}): Promise<MeantTime | null> =>
  askTagger('readTime', { text, ...more, language: usersLanguage() });

/** Whether a message says nothing but a time: an answer to "When?", or else a correction of what is set. */
export const saysOnlyWhen = (text: string, isAnswer: boolean): Promise<boolean> =>
  askTagger('isMostlyTime', { text, isAnswer, language: usersLanguage() });

/** Whether a text names a coming day or time, also one that isn't sure. */
export const namesAnyTime = (text: string): Promise<boolean> =>
  askTagger('namesTime', { text, language: usersLanguage() });

export const askForPastDate = (text: string): Promise<Date | null> =>
  askTagger('findPastDate', { text, language: usersLanguage() });

/** Whether a wish says of what somebody is to be reminded. */
export const isReminder = (text: string): Promise<boolean> =>
  askTagger('wantsReminder', { text, language: usersLanguage() });

/** Whether a text seems to ask for an alarm, reminder or timer, in any language. */
export const askForWantedTool = (text: string) => askTagger('findWantedTool', { text, language: usersLanguage() });

/** "Wake me at 7 and remind me at 10 to take my pills", in any language. */
export const askForTwoWishes = (text: string) => askTagger('hasTwoWishes', { text, language: usersLanguage() });
