import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import type { TaskRecord } from '../../tasks/TaskRecord.ts';
import { resultOf } from '../../tasks/taskFiles.ts';
import type { Pass } from './Pass.ts';

/**
 * Passes the results of finished tasks with this prefix to `store`, with the key from the task's id. A task is removed
 * once its result is stored; after an interruption the same result is stored again.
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
    await failures.attempt(`The finished task ${task.id}`, async () => {
      await store(key, resultOf(task) ?? '', task);
      await TaskMgrService.removeTask(task.id);
    });
  }
  return tasks.length;
}
