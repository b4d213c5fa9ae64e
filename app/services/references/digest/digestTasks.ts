import { LTM_SUMMARISER_PATH } from '../../../config/folders.ts';
import type { SummariseTaskInput, TaskRecord } from '../../tasks/TaskRecord.ts';
import { REFERENCE_DOC_SUMMARY_TASK_PREFIX } from '../../tasks/taskIds.ts';

/** Start of the task ids of a document. The id of the summary's chunk follows. */
export const digestTasksOf = (documentId: number) => `${REFERENCE_DOC_SUMMARY_TASK_PREFIX}${documentId}_`;

export const digestTaskId = (documentId: number, chunkId: number) => `${digestTasksOf(documentId)}${chunkId}.json`;

export function digestTask(id: string, content: string): TaskRecord {
  const input: SummariseTaskInput = { modelPath: LTM_SUMMARISER_PATH, content };
  const inputJSON = JSON.stringify(input);
  return { id, type: 'summarise', note: 'Summarise document excerpt', inputJSON, queuePosition: 0, timeTakenMs: 0 };
}
