import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import {
  CHAR_IMPRESSION_TASK_ID_PREFIX,
  CONVO_KG_TASK_ID_PREFIX,
  CONVO_SUMMARY_TASK_ID_PREFIX,
} from '../../tasks/taskIds.ts';
import { LongTermMemoryService } from '../LongTermMemoryService.ts';

const PREFIXES = [CONVO_SUMMARY_TASK_ID_PREFIX, CONVO_KG_TASK_ID_PREFIX, CHAR_IMPRESSION_TASK_ID_PREFIX];

/** Removes all queued tasks. The next memory process queues them again, with the current settings. */
export async function removeMemoryTasks(): Promise<void> {
  const ids = await Promise.all(
    PREFIXES.flatMap((prefix) => [
      TaskMgrService.getPendingTaskIds(prefix),
      TaskMgrService.getCompletedTaskIds(prefix),
      TaskMgrService.getFailedTaskIds(prefix),
    ]),
  );
  await Promise.all([...new Set(ids.flat())].map(TaskMgrService.removeTask));
  await LongTermMemoryService.deleteAllEmptyMemories();
}
