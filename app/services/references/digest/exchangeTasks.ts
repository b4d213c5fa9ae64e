import { Database } from '../../database/Database.ts';
import { LongTermMemoryService } from '../../memory/LongTermMemoryService.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import { resultOf } from '../../tasks/taskFiles.ts';
import { tidy } from './collectSummaries.ts';
import { digestTasksOf } from './digestTasks.ts';
import { queueSummaries } from './queueSummaries.ts';

/** While a chat is open, only so many tasks are queued at once. */
const AT_ONCE = 20;

/** Stores finished summaries of a document and queues the next ones. Their vectors, which need a model, are left out. */
export async function exchangeTasks(documentId: number): Promise<void> {
  if (!(await LongTermMemoryService.isSummariserDownloaded())) return;
  const { REFERENCES } = await Database.getInstance();
  const prefix = digestTasksOf(documentId);
  for (const task of await TaskMgrService.getCompletedTasks(prefix)) {
    const chunk = await REFERENCES.findReferenceChunkById(Number.parseInt(task.id.slice(prefix.length), 10));
    if (chunk?.referenceDocumentId === documentId) {
      await REFERENCES.updateReferenceChunkContentById(chunk.id, tidy(resultOf(task) ?? ''), false);
    }
    await TaskMgrService.removeTask(task.id);
  }
  await queueSummaries(documentId, false, (_text, done = 0) => done < AT_ONCE);
}
