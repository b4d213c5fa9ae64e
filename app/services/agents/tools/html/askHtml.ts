import { SideWorker } from '../../../utils/SideWorker.ts';
import type * as operations from './operations.ts';

const LONGEST_MS = 20_000;

const reader = new SideWorker<typeof operations>(
  () => new Worker(new URL('./html.worker.ts', import.meta.url), { type: 'module' }),
  () => import('./operations.ts'),
  LONGEST_MS,
);

/** Parses web pages and feeds in a worker, as some have megabytes. */
export const askHtml = reader.ask.bind(reader) as typeof reader.ask;
