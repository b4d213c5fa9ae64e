/*
 * Queues tasks for those memories that have none waiting, recognised by an id made of prefix,
 * memory id and `.json`.
 */
import type { Memory } from '../../database/DBMemoryService.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import type { TaskRecord } from '../../tasks/TaskRecord.ts';
import type { Pass } from './Pass.ts';
import { Reporter } from './Reporter.ts';

/** Queues a task for each memory that has none yet. `jobFor` returns nothing when the model isn't needed. */
export async function queueJobs(
  { runNow, progress, failures }: Pass,
  title: string,
  prefix: string,
  memories: readonly Memory[],
  jobFor: (memory: Memory, id: string) => Promise<TaskRecord | undefined>,
): Promise<void> {
  const waiting = new Set(await TaskMgrService.getPendingTaskIds(prefix));
  const open = memories.filter(({ id }) => !waiting.has(`${prefix}${id}.json`));
  const reporter = new Reporter(progress);
  for (const [done, memory] of open.entries()) {
    const id = `${prefix}${memory.id}.json`;
    // Shows how many are behind it, so three memories give 0/3, 1/3 and 2/3.
    await reporter.report(title, done, open.length);
    // Failures count by title, not by task: after 20 of them, the remaining memories of this call
    // get no task.
    await failures.attempt(
      `The task ${id}`,
      async () => {
        const job = await jobFor(memory, id);
        if (job) await TaskMgrService.queueTask(job, runNow);
      },
      title,
    );
  }
}
