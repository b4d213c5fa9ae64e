import { interfaceLanguage } from '../../../i18n/translation.ts';
import { BackgroundWorker } from '../BackgroundWorker.ts';
import type * as operations from './taggerOperations.ts';

const tagger = new BackgroundWorker<typeof operations>(
  () => new Worker(new URL('./tagger.worker.ts', import.meta.url), { type: 'module' }),
  () => import('./taggerOperations.ts'),
);

/** Analyses texts in a worker. The first call takes half a second longer, because the word lists are loaded. */
export const askTagger = tagger.call.bind(tagger) as typeof tagger.call;

/** Understands dates in the interface's language and in English. */
export const askForDate = (name: 'findComingDate' | 'findDate' | 'findPastDate', text: string): Promise<Date | null> =>
  askTagger(name, { text, language: interfaceLanguage() });
