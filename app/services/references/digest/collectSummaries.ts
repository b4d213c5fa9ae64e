import { Database } from '../../database/Database.ts';
import { BgeM3EmbeddingService } from '../../memory/BgeM3EmbeddingService.ts';
import { Reporter } from '../../memory/processing/Reporter.ts';
import type { Progress } from '../../subsystems.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import { resultOf } from '../../tasks/taskFiles.ts';
import { EmbeddedTexts } from '../documentVectors.ts';
import { digestTasksOf } from './digestTasks.ts';

/** Stores the summaries of finished tasks. False when `progress` has stopped it. */
export async function collectSummaries(documentId: number, limit: number, progress?: Progress): Promise<boolean> {
  const prefix = digestTasksOf(documentId);
  const tasks = (await TaskMgrService.getCompletedTasks(prefix)).slice(0, limit);
  if (!tasks.length) return true;
  const { REFERENCES } = await Database.getInstance();
  const embeddings = await BgeM3EmbeddingService.createInstance();
  const texts = new EmbeddedTexts(documentId, embeddings);
  const reporter = new Reporter(progress);
  try {
    for (const [done, task] of tasks.entries()) {
      if (!(await reporter.report('Generating summary embeddings... ', done + 1, tasks.length, done))) return false;
      const chunk = await REFERENCES.findReferenceChunkById(Number.parseInt(task.id.slice(prefix.length), 10));
      const removeTask = () => TaskMgrService.removeTask(task.id);
      if (chunk?.referenceDocumentId === documentId) await texts.add(chunk.id, tidy(resultOf(task) ?? ''), removeTask);
      else await removeTask();
    }
  } finally {
    await texts.store().finally(() => embeddings.dispose());
  }
  return true;
}

/** The summariser calls every text a conversation. */
export function tidy(result: string): string {
  return result
    .trim()
    .replace(/^["']/, '')
    .replace(/["']$/, '')
    .replace(/conversation/gi, 'document');
}
