import type { Progress } from '../../subsystems.ts';
import { Failures } from './Failures.ts';

/** The state of one run of the memory process. */
export interface Pass {
  /** Runs the models now, not in the background. */
  runNow: boolean;
  progress?: Progress | undefined;
  /** How many more vectors may be created and summaries stored. */
  budget: number;
  /** Only so many of the newest memories get tasks. */
  newest?: number;
  failures: Failures;
  /** False when a chat needs the device. */
  mayContinue(): boolean;
}

export function newPass(runNow: boolean, progress?: Progress, limit = Number.POSITIVE_INFINITY): Pass {
  return { runNow, progress, budget: limit, failures: new Failures(), mayContinue: () => true };
}
