import { phone } from '../../../phone/ports/phone.ts';
import { TEMPORARY } from '../../config/folders.ts';
import { Database } from '../database/Database.ts';
import { messageOf } from '../utils/errors.ts';
import { shareOrSaveFile } from '../utils/savedFiles.ts';
import { discard } from './discard.ts';
import { jsonPieces } from './jsonPieces.ts';
import { oneAtATime } from './oneAtATime.ts';
import { DATABASE_FILE, LIVE2D, OWN_FOLDERS, SHARED_FOLDERS, STAGING } from './places.ts';
import { writeSettingsFiles } from './settingsFiles.ts';

type Progress = (text: string) => void;

const WARNING =
  'It holds your chats and the keys of your engines, readable for whoever has the file: keep it where only you can reach it.';

/** Packs all of the user's data into an archive of this name. Done when the user may choose where it goes. */
export async function backupData(fileName: string, progress: Progress): Promise<void> {
  const archive = `${TEMPORARY}/${fileName}`;
  await oneAtATime(async () => {
    try {
      await stageDatabase(progress);
      await writeSettingsFiles(STAGING, progress);
      for (const folder of SHARED_FOLDERS) await stageFiles(folder, progress);
      await pack(archive, progress);
    } finally {
      await discard(STAGING);
    }
  });
  shareOrSaveFile(archive, fileName, true, WARNING).catch(console.error);
}

async function stageDatabase(progress: Progress): Promise<void> {
  progress('Backing up database...');
  const database = await Database.getInstance();
  const dump = await database.dumpDataAsJSON();
  await phone.files.delete(STAGING);
  await phone.files.makeFolder(STAGING);
  progress('Writing database backup...');
  const file = `${STAGING}/${DATABASE_FILE}`;
  await phone.files.writeText(file, '');
  for (const piece of jsonPieces(dump)) await phone.files.appendText(file, piece);
}

/** Copies the user's files out of a folder that also holds others. A document that can't be copied is told and left out. */
async function stageFiles(
  { name, path, ending, backingUp }: (typeof SHARED_FOLDERS)[number],
  progress: Progress,
): Promise<void> {
  // Also one without files: where it comes back, it says that the vectors there belong to nobody.
  await phone.files.makeFolder(`${STAGING}/${name}`);
  if (!(await phone.files.exists(path))) return;
  const entries = await phone.files.list(path);
  for (const [index, entry] of entries.entries()) {
    progress(`${backingUp} ${index + 1}/${entries.length}...`);
    if (!entry.isFile || !entry.name.endsWith(ending)) continue;
    try {
      await phone.files.copy(entry.path, `${STAGING}/${name}/${entry.name}`);
    } catch (error) {
      if (name !== 'references') throw error;
      const text = `Failed to backup reference file ${entry.name}: ${messageOf(error)}. This is not a fatal error, backup will continue.`;
      await phone.alerts.show('Alert', text);
    }
  }
}

/** The folders of pictures go in from where they lie: nothing is copied twice. */
async function pack(archive: string, progress: Progress): Promise<void> {
  const text = 'Zipping up your backup...';
  progress(text);
  const folders: Record<string, string> = {};
  for (const { name, path } of [...OWN_FOLDERS, LIVE2D]) if (await phone.files.exists(path)) folders[name] = path;
  const onProgress = (share: number) => progress(`${text} ${Math.floor(share * 100)}%`);
  console.log('Zipped at', await phone.zip.zip(STAGING, archive, onProgress, folders));
}
