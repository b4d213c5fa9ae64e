import { phone } from '../../../phone/ports/phone.ts';
import { PROMPT_CACHE_LOCAL_FILE_PATH_BASE, SESSIONS_LOCAL_FILE_PATH_BASE } from '../../config/folders.ts';
import { deleteAllFilesInFolder } from '../utils/files.ts';

/** What local engines keep of the chats that they have read, with memories and texts of documents. */
export async function clearLLMCaches(): Promise<void> {
  for (const folder of [PROMPT_CACHE_LOCAL_FILE_PATH_BASE, SESSIONS_LOCAL_FILE_PATH_BASE]) {
    if (await phone.files.exists(folder)) await deleteAllFilesInFolder(folder);
  }
}
