import { Database } from '../../database/Database.ts';
import type { ReferenceChunk } from '../../database/DBReferenceService.ts';
import { Reporter } from '../../memory/processing/Reporter.ts';
import type { Progress } from '../../subsystems.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import { REFERENCE_DOC_SUMMARY_TASK_PREFIX } from '../../tasks/taskIds.ts';
import { digestTask, digestTaskId, digestTasksOf } from './digestTasks.ts';

/** Placeholder for missing texts in old documents. */
const NO_TEXT = '[DUMMY]';

/** Queues tasks for the missing summaries and returns their number. */
export async function queueSummaries(
  documentId: number,
  runNow: boolean,
  progress?: Progress,
): Promise<number | 'stopped'> {
  const { REFERENCES } = await Database.getInstance();
  const pending = new Set(await TaskMgrService.getPendingTaskIds(REFERENCE_DOC_SUMMARY_TASK_PREFIX));
  if (runNow && !(await runPending(pending, progress))) return 'stopped';
  const failed = await TaskMgrService.getFailedTaskIds(digestTasksOf(documentId));
  await REFERENCES.takeOverSingleTexts(documentId);
  const open = await REFERENCES.getReferenceChunksInNeedOfProcessingByReferenceDocumentId(documentId);
  console.log(`Reference Document ID ${documentId} has ${open.length} chunks that needs to be summarised`);
  const reporter = new Reporter(progress);
  let queued = 0;
  for (const chunk of open) {
    if (!(await reporter.report('Summarising document excerpt... ', queued + 1, open.length, queued))) return 'stopped';
    const id = digestTaskId(documentId, chunk.id);
    if (pending.has(id) || failed.includes(id)) continue;
    const text = await textOfChildren(chunk);
    if (!text) continue;
    await TaskMgrService.queueTask(digestTask(id, text), runNow);
    queued++;
  }
  return queued;
}

/** Runs the pending tasks. Their summaries are stored later, and need summaries themselves. */
async function runPending(pending: Set<string>, progress?: Progress): Promise<boolean> {
  const reporter = new Reporter(progress);
  for (const [index, id] of [...pending].entries()) {
    if (!(await reporter.report('Running queued tasks... ', index, pending.size))) return false;
    await TaskMgrService.executeTask(id);
  }
  pending.clear();
  return true;
}

async function textOfChildren({ leftChildId, rightChildId }: ReferenceChunk): Promise<string> {
  const { REFERENCES } = await Database.getInstance();
  const ids = [leftChildId, rightChildId].filter((id) => id !== null);
  const texts = (await Promise.all(ids.map((id) => REFERENCES.findReferenceChunkById(id)))).map(
    (chunk) => chunk?.content,
  );
  return texts.filter((text) => text !== NO_TEXT).join('');
}
