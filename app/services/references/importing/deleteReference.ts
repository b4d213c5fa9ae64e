import { EVENT_TEXTS_DELETED } from '../../../config/channels.ts';
import { t } from '../../../i18n/translation.ts';
import { Database } from '../../database/Database.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import { clearLLMCaches } from '../../engines/clearLLMCaches.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import { REFERENCE_DOC_SUMMARY_TASK_PREFIX } from '../../tasks/taskIds.ts';
import { digestTasksOf } from '../digest/digestTasks.ts';
import { documentInTurn, vectorFileOf } from '../documentVectors.ts';
import { changeDocuments } from './documentFiles.ts';

/** Deletes a document with its vectors and summaries. */
export async function deleteReference(referenceDocumentId: number): Promise<void> {
  await changeDocuments(async (touch) => {
    const { REFERENCES } = await Database.getInstance();
    const document = await REFERENCES.findReferenceById(referenceDocumentId);
    if (!document) throw new Error(t('Lorebook ID {{id}} not found', { id: referenceDocumentId }));
    await touch(document.relativePath, vectorFileOf(referenceDocumentId));
    await documentInTurn(referenceDocumentId, () => REFERENCES.deleteReferenceById(referenceDocumentId));
  });
  await TaskMgrService.removeTasks(digestTasksOf(referenceDocumentId));
  // The tasks of other documents are queued again when those are processed.
  await TaskMgrService.removePendingTasks(REFERENCE_DOC_SUMMARY_TASK_PREFIX);
  await clearLLMCaches();
  deviceEvents.emit(EVENT_TEXTS_DELETED, () => true);
}
