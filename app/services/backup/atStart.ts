import { phone } from '../../../phone/ports/phone.ts';
import { TEMPORARY } from '../../config/folders.ts';
import { Database } from '../database/Database.ts';
import { tell } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { discard } from './discard.ts';
import { ARCHIVE_NAME, PICKED_ARCHIVE, STAGING, UNZIPPED, WAITING } from './places.ts';

const NO_ROOM =
  'There is no space left to finish restoring your backup. Delete something, such as a model, and start the app again.';

/** Finishes a restore that was cut off. True: the app has to start anew, for parts of it have read old settings. */
export async function finishCutOffRestore(): Promise<boolean> {
  const database = await Database.getInstance();
  if (!(await database.isRestoring())) {
    deleteLeftovers().catch((error) => console.error('Parts of a backup are still there:', error));
    return false;
  }
  const { finishRestore } = await import('./finishRestore.ts');
  try {
    await finishRestore(console.log);
  } catch (error) {
    // What is there can be read, and models deleted to make room; the next start does the rest.
    if (messageOf(error) !== 'No space left') throw error;
    tell('Error', NO_ROOM);
    return false;
  }
  return true;
}

/** They hold chats and keys. */
async function deleteLeftovers(): Promise<void> {
  const files = await phone.files.list(TEMPORARY);
  const archives = files.filter(({ name }) => ARCHIVE_NAME.test(name)).map(({ path }) => path);
  await discard(STAGING, PICKED_ARCHIVE, UNZIPPED, WAITING, ...archives);
}
