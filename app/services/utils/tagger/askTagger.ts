import { interfaceLanguage } from '../../../i18n/translation.ts';
import { SideWorker } from '../SideWorker.ts';
import type * as operations from './operations.ts';

const tagger = new SideWorker<typeof operations>(
  () => new Worker(new URL('./tagger.worker.ts', import.meta.url), { type: 'module' }),
  () => import('./operations.ts'),
);

/** What the words of a text are. Reading the lists of words takes half a second: asked for early, they are there in time. */
export const askTagger = tagger.ask.bind(tagger) as typeof tagger.ask;

/** Dates are read in the interface's language and in English. */
export const askForDate = (name: 'findComingDate' | 'findPastDate', text: string): Promise<Date | null> =>
  askTagger(name, { text, language: interfaceLanguage() });
