import type { Path } from './paths.ts';

/**
 * Runs the model jobs that lie as files in "pending" below a folder. A finished one moves to "completed", a failed one to
 * "error": these folders tell what became of it.
 */
export interface TaskMgr {
  /** Done once the job has left "pending", also when it failed. Nothing for a job that isn't there. */
  executeTaskId(folder: Path, id: string): Promise<void>;
  /** `ids` are joined by commas; null means all. Done when the last of them is. */
  executeTaskQueueWidget(folder: Path, ids: string | null): Promise<void>;
  /** Answers at once; what is pending then runs whenever no chat loop is loaded. */
  kickOffBackgroundTaskQueue(folder: Path): Promise<void>;
  cancelBackgroundTasksQueue(): Promise<void>;
  killTaskQueueWidget(): Promise<void>;
}
