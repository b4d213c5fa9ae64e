import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import { REFERENCE_DOC_SUMMARY_TASK_PREFIX } from '../tasks/taskIds.ts';

/** Documents from which chats draw passages. */
export class ReferenceService {
  static deleteAllLorebookTasks(): Promise<void> {
    return TaskMgrService.removePendingTasks(REFERENCE_DOC_SUMMARY_TASK_PREFIX);
  }
}
