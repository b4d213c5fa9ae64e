import { availableParallelism } from 'node:os';

/** Below this size, handing work to other threads costs more than it brings. */
const WORTH_SHARING = 20_000_000;

/** Half the cores: more slow each other down, most of all beside other programs. Above the cores nothing moves at all. */
export function threadsFor(modelBytes: number, wanted = 0): number {
  if (wanted > 0) return Math.min(wanted, availableParallelism());
  return modelBytes < WORTH_SHARING ? 1 : Math.max(1, Math.floor(availableParallelism() / 2));
}
