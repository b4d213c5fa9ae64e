import type { Progress } from '../../subsystems.ts';
import { Failures } from './Failures.ts';

/** What the steps of one pass share. */
export interface Pass {
  /** The models' jobs are done at once, not in the background. */
  runNow: boolean;
  progress?: Progress | undefined;
  /** How many more vectors may be made and summaries taken in. */
  budget: number;
  failures: Failures;
}

export function newPass(runNow: boolean, progress?: Progress, limit = Number.POSITIVE_INFINITY): Pass {
  return { runNow, progress, budget: limit, failures: new Failures() };
}
