import { phone } from '../../../phone/ports/phone.ts';
import type { Path } from '../../../phone/ports/places.ts';
import { Database } from '../database/Database.ts';
import { discard } from './discard.ts';
import { finishRestore } from './finishRestore.ts';
import { oneAtATime } from './oneAtATime.ts';
import { closeOpenWork } from './openWork.ts';
import { DATABASE_FILE, LIVE2D, OWN_FOLDERS, PICKED_ARCHIVE, SHARED_FOLDERS, UNZIPPED, WAITING } from './places.ts';
import { checkSettingsFiles } from './settingsFiles.ts';

type Progress = (text: string) => void;

/**
 * Puts the contents of an archive, which is used up, in the place of the user's data. Everything is read and checked
 * before anything changes; what is cut off later is finished by the next start. `onWriting`: from now on the app has to
 * start anew, whatever becomes of it.
 */
export async function restoreBackup(archive: Path, progress: Progress, onWriting: () => void): Promise<void> {
  try {
    await oneAtATime(() => restore(archive, progress, onWriting));
  } finally {
    await discard(archive);
  }
}

async function restore(archive: Path, progress: Progress, onWriting: () => void): Promise<void> {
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
      await closeOpenWork();
      progress('Restoring database...');
    });
    await finishRestore(progress);
  } finally {
    await discard(PICKED_ARCHIVE, UNZIPPED);
  }
}

/** Gives the text of the database. */
async function unpack(progress: Progress): Promise<string> {
  const text = 'Unzipping backup file...';
  progress(text);
  await phone.files.delete(UNZIPPED);
  await phone.zip.unzip(PICKED_ARCHIVE, UNZIPPED, (share) => progress(`${text} ${Math.floor(share * 100)}%`));
  await phone.files.delete(PICKED_ARCHIVE);
  await checkFolders();
  await checkSettingsFiles(UNZIPPED);
  progress('Reading database...');
  // As bytes it arrives several times faster than as a text.
  const database = new TextDecoder().decode(await phone.files.readBytes(`${UNZIPPED}/${DATABASE_FILE}`));
  await phone.files.delete(`${UNZIPPED}/${DATABASE_FILE}`);
  return database;
}

/** A file in a folder's place would take the place of the app's own folder. */
async function checkFolders(): Promise<void> {
  const names = [...OWN_FOLDERS, ...SHARED_FOLDERS, LIVE2D].map(({ name }) => name);
  const file = (await phone.files.list(UNZIPPED)).find(({ name, isFolder }) => names.includes(name) && !isFolder);
  if (file) throw new Error(`"${file.name}" is damaged.`);
}
