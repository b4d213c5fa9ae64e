import { isPlainFileName } from '../../../../phone/ports/paths.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import { DOCUMENTS, USER_CHAT_IMAGE_LOCAL_FILE_FOLDER } from '../../../config/folders.ts';
import type { ChatHistoryEntry } from '../../database/ChatTables.ts';
import { Database } from '../../database/Database.ts';
import { getExtension } from '../../utils/paths.ts';
import { discardPicked } from '../../utils/pickedImages.ts';

const FOLDER = `${DOCUMENTS}/${USER_CHAT_IMAGE_LOCAL_FILE_FOLDER}`;

export function chatImageAddress(imgPath: string): string {
  return `file://${FOLDER}/${imgPath}`;
}

/** A message as it was before it was sent. */
export const unsentOf = ({ displayMsg, message, imgPath }: ChatHistoryEntry) => ({
  text: displayMsg ?? message,
  image: imgPath && chatImageAddress(imgPath),
});

/** Copies a picture for a message, and returns the copy's name. */
export async function copyChatImage(address: string): Promise<string> {
  const ending = getExtension(address);
  const imgPath = `${crypto.randomUUID()}.${/^[a-z0-9]+$/i.test(ending) ? ending : 'png'}`;
  await phone.files.copy(address, `${FOLDER}/${imgPath}`);
  return imgPath;
}

/** For an attached picture that isn't needed any more. */
export async function discardAttached(address: string): Promise<void> {
  const folder = `file://${FOLDER}/`;
  if (address.startsWith(folder)) await deleteUnusedChatImages([address.slice(folder.length)]);
  else await discardPicked(address);
}

/** For deleted messages. A copied chat may still use the files. */
export async function deleteUnusedChatImages(imgPaths: readonly string[]): Promise<void> {
  const database = await Database.getInstance();
  for (const imgPath of imgPaths.filter(isPlainFileName)) {
    if (!(await database.isChatPictureUsed(imgPath))) await phone.files.delete(`${FOLDER}/${imgPath}`);
  }
}
