import { BackgroundWorker } from '../../../utils/BackgroundWorker.ts';
import type * as operations from './htmlOperations.ts';

const TIMEOUT_MS = 20_000;

const reader = new BackgroundWorker<typeof operations>(
  () => new Worker(new URL('./html.worker.ts', import.meta.url), { type: 'module' }),
  () => import('./htmlOperations.ts'),
  TIMEOUT_MS,
);

/** Parses web pages and feeds in a worker, as some have megabytes. */
export const askHtml = reader.call.bind(reader) as typeof reader.call;
