import { availableParallelism } from 'node:os';

/** Below this size, handing work to other threads costs more than it brings. */
const WORTH_SHARING = 20_000_000;

/** Half the cores: more slow each other down, most of all beside other programs. */
export function threadsFor(modelBytes: number): number {
  return modelBytes < WORTH_SHARING ? 1 : Math.max(1, Math.floor(availableParallelism() / 2));
}
