import type { Path } from './paths.ts';

/**
 * Runs jobs for language models. Each job is a file in the subfolder "pending". Afterwards it is moved to "completed"
 * or "error".
 */
export interface TaskMgr {
  /** Resolves when the job has left "pending", even if it has failed. Does nothing if the job doesn't exist. */
  executeTaskId(folder: Path, id: string): Promise<void>;
  /** `ids` are separated by commas; null runs all jobs. Resolves after the last one. */
  executeTaskQueueWidget(folder: Path, ids: string | null): Promise<void>;
  /** Returns immediately. From now on, pending jobs run whenever no chat is loaded. */
  kickOffBackgroundTaskQueue(folder: Path): Promise<void>;
  cancelBackgroundTasksQueue(): Promise<void>;
  killTaskQueueWidget(): Promise<void>;
}
