import { availableParallelism } from 'node:os';

/** Smaller models are faster with a single thread. */
const WORTH_SHARING = 20_000_000;

/** Half the cores by default: more threads slow each other down. Never more threads than cores. */
export function threadsFor(modelBytes: number, wanted = 0): number {
  if (wanted > 0) return Math.min(wanted, availableParallelism());
  return modelBytes < WORTH_SHARING ? 1 : Math.max(1, Math.floor(availableParallelism() / 2));
}
