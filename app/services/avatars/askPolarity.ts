import { BackgroundWorker } from '../utils/BackgroundWorker.ts';
import type * as operations from './comparePolarity.ts';

const worker = new BackgroundWorker<typeof operations>(
  () => new Worker(new URL('./polarity.worker.ts', import.meta.url), { type: 'module' }),
  () => import('./comparePolarity.ts'),
);

/** `comparePolarity` in a worker, because loading the word list would block the page. */
export const askPolarity = (text: string): Promise<number> => worker.call('comparePolarity', text);
