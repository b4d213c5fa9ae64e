import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import type { TaskRecord } from '../../tasks/TaskRecord.ts';
import { resultOf } from '../../tasks/taskFiles.ts';
import type { Pass } from './Pass.ts';

/**
 * Gives the results of one kind of job to `store`, one after the other; the key is what stands between the prefix and the
 * ending of the job's id. A job's file goes once its result is stored: whoever is stopped between the two stores the same
 * again.
 */
export async function collectFinishedJobs(
  { failures }: Pass,
  prefix: string,
  store: (key: string, result: string, task: TaskRecord) => Promise<unknown>,
  limit = Number.POSITIVE_INFINITY,
): Promise<number> {
  const tasks = (await TaskMgrService.getCompletedTasks(prefix)).slice(0, limit);
  for (const task of tasks) {
    const key = task.id.slice(prefix.length).replace(/\.json$/, '');
    await failures.passOver(`The finished task ${task.id}`, async () => {
      await store(key, resultOf(task) ?? '', task);
      await TaskMgrService.removeTask(task.id);
    });
  }
  return tasks.length;
}
