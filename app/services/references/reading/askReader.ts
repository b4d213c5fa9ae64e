import { BackgroundWorker } from '../../utils/BackgroundWorker.ts';
import type * as operations from './documentOperations.ts';

/** A file that takes longer is given up. */
const TIMEOUT_MS = 60_000;

const reader = new BackgroundWorker<typeof operations>(
  () => new Worker(new URL('./documents.worker.ts', import.meta.url), { type: 'module' }),
  () => import('./documentOperations.ts'),
  TIMEOUT_MS,
);

/** Parses files in a worker. */
export const askReader = reader.call.bind(reader) as typeof reader.call;
