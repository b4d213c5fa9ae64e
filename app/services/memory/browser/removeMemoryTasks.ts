import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import {
  CHAR_IMPRESSION_TASK_ID_PREFIX,
  CONVO_KG_TASK_ID_PREFIX,
  CONVO_SUMMARY_TASK_ID_PREFIX,
} from '../../tasks/taskIds.ts';
import { LongTermMemoryService } from '../LongTermMemoryService.ts';

const PREFIXES = [CONVO_SUMMARY_TASK_ID_PREFIX, CONVO_KG_TASK_ID_PREFIX, CHAR_IMPRESSION_TASK_ID_PREFIX];

/** Removes all tasks, which contain the text of memories. The next memory process queues them again, with the current settings. */
export async function removeMemoryTasks(): Promise<void> {
  for (const prefix of PREFIXES) await TaskMgrService.removeTasks(prefix);
  await LongTermMemoryService.deleteAllEmptyMemories();
}
