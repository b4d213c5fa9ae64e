import { phone } from '../../../phone/ports/phone.ts';
import type { Path } from '../../../phone/ports/places.ts';
import { closeAllChats } from '../chat/session/openChats.ts';
import { Database } from '../database/Database.ts';
import { discard } from './discard.ts';
import { finishRestore } from './finishRestore.ts';
import { DATABASE_FILE, PICKED_ARCHIVE, UNZIPPED, WAITING } from './places.ts';
import { checkSettingsFiles } from './settingsFiles.ts';

type Progress = (text: string) => void;

/**
 * Puts the contents of an archive, which is used up, in the place of the user's data. Everything is read and checked
 * before anything changes; what is cut off later is finished by the next start. `onWriting`: from now on the app has to
 * start anew, whatever becomes of it.
 */
export async function restoreBackup(archive: Path, progress: Progress, onWriting: () => void): Promise<void> {
  try {
    await phone.files.move(archive, PICKED_ARCHIVE);
    const text = await unpack(progress);
    const database = await Database.getInstance();
    progress('Restoring database...');
    await database.restoreDataFromJSON(text, progress, async () => {
      await phone.files.delete(WAITING);
      await phone.files.move(UNZIPPED, WAITING);
      onWriting();
      // A reply that still grows would be written over a restored message.
      await closeAllChats();
      progress('Restoring database...');
    });
    await finishRestore(progress);
  } finally {
    await discard(PICKED_ARCHIVE, UNZIPPED, archive);
  }
}

/** Gives the text of the database. */
async function unpack(progress: Progress): Promise<string> {
  const text = 'Unzipping backup file...';
  progress(text);
  await phone.files.delete(UNZIPPED);
  await phone.zip.unzip(PICKED_ARCHIVE, UNZIPPED, (share) => progress(`${text} ${Math.floor(share * 100)}%`));
  await phone.files.delete(PICKED_ARCHIVE);
  await checkSettingsFiles(UNZIPPED);
  progress('Reading database...');
  // As bytes it arrives several times faster than as a text.
  const database = new TextDecoder().decode(await phone.files.readBytes(`${UNZIPPED}/${DATABASE_FILE}`));
  await phone.files.delete(`${UNZIPPED}/${DATABASE_FILE}`);
  return database;
}
