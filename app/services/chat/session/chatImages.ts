import { phone } from '../../../../phone/ports/phone.ts';
import { DOCUMENTS, USER_CHAT_IMAGE_LOCAL_FILE_FOLDER } from '../../../config/folders.ts';
import { getExtension } from '../../utils/paths.ts';

const FOLDER = `${DOCUMENTS}/${USER_CHAT_IMAGE_LOCAL_FILE_FOLDER}`;

/** Where the picture of a message lies. */
export function chatImageAddress(imgPath: string): string {
  return `file://${FOLDER}/${imgPath}`;
}

/** Keeps a copy for a message, and gives its name. Of the picture's own name only a plain ending stays. */
export async function copyChatImage(address: string): Promise<string> {
  const ending = getExtension(address);
  const imgPath = `${crypto.randomUUID()}.${/^[a-z0-9]+$/i.test(ending) ? ending : 'png'}`;
  await phone.files.copy(address, `${FOLDER}/${imgPath}`);
  return imgPath;
}
