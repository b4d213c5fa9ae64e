import type { Path } from '../../../phone/ports/paths.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { t } from '../../i18n/translation.ts';
import { Database } from '../database/Database.ts';
import {
  DATABASE_FILE,
  FORMER_WORK,
  LIVE2D,
  OWN_FOLDERS,
  PENDING_RESTORE,
  PICKED,
  PICKED_ARCHIVE,
  SHARED_FOLDERS,
  UNZIPPED,
} from './backupFolders.ts';
import { closeAllBeforeRestore } from './closeBeforeRestore.ts';
import { discard } from './discard.ts';
import { finishRestore } from './finishRestore.ts';
import { oneAtATime } from './oneAtATime.ts';
import { checkSettingsFiles } from './settingsFiles.ts';
import { keysOfUnfinishedWork } from './unfinishedWork.ts';

type Progress = (text: string) => void;

const PIECE_BYTES = 1 << 20;

/**
 * Replaces the user's data by that of an archive, and deletes the archive. Everything is checked before anything changes.
 * If the restore is interrupted later, the next start finishes it. After `onWriting` the app has to restart, even if the
 * restore fails.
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
    await unpack(progress);
    const database = await Database.getInstance();
    const text = `${UNZIPPED}/${DATABASE_FILE}`;
    await database.restoreDataFromJSON(readPieces(text, progress), progress, async () => {
      await phone.files.delete(text);
      await phone.files.writeText(`${UNZIPPED}/${FORMER_WORK}`, JSON.stringify(await keysOfUnfinishedWork()));
      await phone.files.delete(PENDING_RESTORE);
      await phone.files.move(UNZIPPED, PENDING_RESTORE);
      onWriting();
      // Otherwise a chat could save its reply over a restored message.
      await closeAllBeforeRestore();
      progress('Restoring database...');
    });
    await finishRestore(progress);
  } finally {
    await discard(PICKED_ARCHIVE, UNZIPPED);
  }
}

async function unpack(progress: Progress): Promise<void> {
  const text = t('Unzipping backup file...');
  progress(text);
  await phone.files.delete(UNZIPPED);
  await phone.zip.unzip(PICKED_ARCHIVE, UNZIPPED, (share) => progress(`${text} ${Math.floor(share * 100)}%`));
  await phone.files.delete(PICKED_ARCHIVE);
  await checkFolders();
  await checkSettingsFiles(UNZIPPED);
}

/** A database may be longer than the longest string. */
async function* readPieces(file: Path, progress: Progress): AsyncGenerator<string> {
  const text = t('Reading database...');
  const { size } = await phone.files.stat(file);
  const decoder = new TextDecoder();
  for (let at = 0; at < size; at += PIECE_BYTES) {
    progress(`${text} ${Math.floor((at / size) * 100)}%`);
    yield decoder.decode(await phone.files.readBytes(file, PIECE_BYTES, at), { stream: true });
  }
}

/** A file with the name of a folder would replace the app's own folder. */
async function checkFolders(): Promise<void> {
  const names = [...OWN_FOLDERS, ...SHARED_FOLDERS, LIVE2D, PICKED].map(({ name }) => name);
  const file = (await phone.files.list(UNZIPPED)).find(({ name, isFolder }) => names.includes(name) && !isFolder);
  if (file) throw new Error(t('"{{file}}" is damaged.', { file: file.name }));
}
