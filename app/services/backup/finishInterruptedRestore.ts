import { BACKUP_NAME } from '../../../phone/ports/paths.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { TEMPORARY } from '../../config/folders.ts';
import { Database } from '../database/Database.ts';
import { tell } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { PENDING_RESTORE, PICKED_ARCHIVE, STAGING, UNZIPPED } from './backupFolders.ts';
import { discard } from './discard.ts';

const NO_ROOM =
  'There is no space left to finish restoring your backup. Delete something, such as a model, and start the app again.';

/** Gives true if there was one. Then the app has to restart, as parts of it have already read the old settings. */
export async function finishInterruptedRestore(): Promise<boolean> {
  const database = await Database.getInstance();
  if (!(await database.isRestoring())) {
    deleteRemains().catch((error) => console.error('Parts of a backup are still there:', error));
    return false;
  }
  const { finishRestore } = await import('./finishRestore.ts');
  try {
    await finishRestore(console.log);
  } catch (error) {
    // The app opens, so that the user can delete something. The next start tries again.
    if (messageOf(error) !== 'No space left') throw error;
    tell('Error', NO_ROOM);
    return false;
  }
  return true;
}

/** Parts of old backups, which hold chats and API keys. */
async function deleteRemains(): Promise<void> {
  const files = await phone.files.list(TEMPORARY);
  const archives = files.filter(({ name }) => BACKUP_NAME.test(name)).map(({ path }) => path);
  await discard(STAGING, PICKED_ARCHIVE, UNZIPPED, PENDING_RESTORE, ...archives);
}
