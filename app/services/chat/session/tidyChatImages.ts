import { phone } from '../../../../phone/ports/phone.ts';
import { DOCUMENTS, USER_CHAT_IMAGE_LOCAL_FILE_FOLDER } from '../../../config/folders.ts';
import { keysOfUnfinishedWork } from '../../backup/unfinishedWork.ts';
import { Database } from '../../database/Database.ts';
import { DRAFT_IMAGE } from '../turns/Draft.ts';
import { deleteUnusedChatImages } from './chatImages.ts';

/** Newer pictures may belong to a message that isn't stored yet. */
const DAY = 24 * 3_600_000;

/** Deletes pictures that were left over when the page was closed, such as those of other versions of a reply. */
export async function tidyChatImages(): Promise<void> {
  if (await (await Database.getInstance()).isRestoring()) return;
  const files = await phone.files.list(`${DOCUMENTS}/${USER_CHAT_IMAGE_LOCAL_FILE_FOLDER}`);
  const old = files.filter(({ isFile, modified }) => isFile && modified < Date.now() - DAY);
  if (!old.length) return;
  const drafts = (await keysOfUnfinishedWork()).filter((key) => key.startsWith(DRAFT_IMAGE));
  const waiting = Object.values(await phone.store.getMany(drafts)).join('\n');
  await deleteUnusedChatImages(old.map(({ name }) => name).filter((name) => !waiting.includes(name)));
}
