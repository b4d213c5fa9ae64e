import { SideWorker } from '../../utils/SideWorker.ts';
import type * as operations from './operations.ts';

/** No file that anybody reads takes so long. */
const LONGEST_MS = 60_000;

const reader = new SideWorker<typeof operations>(
  () => new Worker(new URL('./documents.worker.ts', import.meta.url), { type: 'module' }),
  () => import('./operations.ts'),
  LONGEST_MS,
);

/** Reads files of foreign kinds beside the page. */
export const askReader = reader.ask.bind(reader) as typeof reader.ask;
