import { SideWorker } from '../utils/SideWorker.ts';
import type * as operations from './comparePolarity.ts';

const worker = new SideWorker<typeof operations>(
  () => new Worker(new URL('./polarity.worker.ts', import.meta.url), { type: 'module' }),
  () => import('./comparePolarity.ts'),
);

/** How good or bad the words of a text are. To read the list of words alone would hold a page up. */
export const askPolarity = (text: string): Promise<number> => worker.ask('comparePolarity', text);
