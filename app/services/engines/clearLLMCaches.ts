import { OUTDATED } from '../../../phone/ports/LlamaCpp.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { PROMPT_CACHE_LOCAL_FILE_PATH_BASE, SESSIONS_LOCAL_FILE_PATH_BASE } from '../../config/folders.ts';
import { deleteAllFilesInFolder } from '../utils/files.ts';

/** What local engines keep of the chats that they have read, with memories and texts of documents. */
export async function clearLLMCaches(): Promise<void> {
  for (const folder of [PROMPT_CACHE_LOCAL_FILE_PATH_BASE, SESSIONS_LOCAL_FILE_PATH_BASE]) {
    if (await phone.files.exists(folder)) await deleteAllFilesInFolder(folder);
  }
}

/** At the start: the page was reloaded, or the computer went off, before the chat had gone on without it. */
export async function deleteOutdatedStates(): Promise<void> {
  for (const { path } of await phone.files.list(SESSIONS_LOCAL_FILE_PATH_BASE)) {
    if (!path.endsWith(OUTDATED)) continue;
    await phone.files.delete(path.slice(0, -OUTDATED.length));
    await phone.files.delete(path);
  }
}
