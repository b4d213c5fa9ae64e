import { phone } from '../../../../phone/ports/phone.ts';
import { EVENT_TEXTS_DELETED } from '../../../config/channels.ts';
import { t } from '../../../i18n/translation.ts';
import { type AttachedFile, draftKeysOf } from '../../chat/turns/Draft.ts';
import { Database } from '../../database/Database.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import { clearLLMCaches } from '../../engines/clearLLMCaches.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import { REFERENCE_DOC_SUMMARY_TASK_PREFIX } from '../../tasks/taskIds.ts';
import { discardPicked } from '../../utils/pickedImages.ts';
import { digestTasksOf } from '../digest/digestTasks.ts';
import { documentInTurn, vectorFileOf } from '../documentVectors.ts';
import { changeDocuments } from './documentFiles.ts';

/** Deletes a document with its vectors and summaries. */
export async function deleteReference(referenceDocumentId: number): Promise<void> {
  const name = await changeDocuments(async (touch) => {
    const { REFERENCES } = await Database.getInstance();
    const document = await REFERENCES.findReferenceById(referenceDocumentId);
    if (!document) throw new Error(t('Lorebook ID {{id}} not found', { id: referenceDocumentId }));
    await touch(document.relativePath, vectorFileOf(referenceDocumentId));
    await documentInTurn(referenceDocumentId, () => REFERENCES.deleteReferenceById(referenceDocumentId));
    return document.originalFilename;
  });
  await TaskMgrService.removeTasks(digestTasksOf(referenceDocumentId));
  // The tasks of other documents are queued again when those are processed.
  await TaskMgrService.removePendingTasks(REFERENCE_DOC_SUMMARY_TASK_PREFIX);
  await clearLLMCaches();
  await discardSent(name);
  deviceEvents.emit(EVENT_TEXTS_DELETED, () => true);
}

/** Chats keep the file that came with their newest message, in case that comes back unanswered. */
async function discardSent(name: string): Promise<void> {
  const chats = await (await Database.getInstance()).getSessionIds();
  const kept = await phone.store.getMany(chats.map((id) => draftKeysOf(id).sentFile));
  for (const [key, text] of Object.entries(kept)) {
    const { file } = JSON.parse(text ?? '{}') as { file?: AttachedFile };
    if (file?.name !== name) continue;
    await phone.store.remove(key);
    await discardPicked(file.uri);
  }
}
