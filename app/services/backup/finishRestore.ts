import { phone } from '../../../phone/ports/phone.ts';
import { Database } from '../database/Database.ts';
import { cancelProactiveMessages } from '../notifications/cancelProactiveMessages.ts';
import { UserService } from '../settings/UserService.ts';
import { discard } from './discard.ts';
import { LIVE2D, OWN_FOLDERS, SHARED_FOLDERS, WAITING } from './places.ts';
import { restoreSettingsFiles } from './settingsFiles.ts';

type Progress = (text: string) => void;

/** Vectors belong to rows that are gone. */
const VECTORS = '.vvdb';

/**
 * The database holds the rows of a backup: what belongs to them takes its place, too. Every step may be taken again, so
 * that the next start can go on where this run was cut off.
 */
export async function finishRestore(progress: Progress): Promise<void> {
  // First of all, for what they replace makes room: a full disk has none for a setting.
  for (const { name, path, restoring } of OWN_FOLDERS) {
    if (!(await phone.files.exists(`${WAITING}/${name}`))) continue;
    progress(restoring);
    await phone.files.move(`${WAITING}/${name}`, path);
  }
  for (const folder of [...SHARED_FOLDERS, LIVE2D]) await restoreFiles(folder, progress);
  await restoreSettingsFiles(WAITING, progress);
  await UserService.deleteAllTasks();
  await cancelProactiveMessages();
  await (await Database.getInstance()).endRestore();
  await discard(WAITING);
}

/** Each entry takes the place of the one with its name; others stay. */
async function restoreFiles(
  { name, path, restoring }: { name: string; path: string; restoring: string },
  progress: Progress,
): Promise<void> {
  const waiting = `${WAITING}/${name}`;
  const cleared = `${waiting} cleared`;
  if (await phone.files.exists(waiting)) {
    const there = (await phone.files.exists(path)) ? await phone.files.list(path) : [];
    const old = there.filter((entry) => entry.name.endsWith(VECTORS));
    await Promise.all(old.map((entry) => phone.files.delete(entry.path)));
    await phone.files.move(waiting, cleared);
  }
  if (!(await phone.files.exists(cleared))) return;
  const entries = await phone.files.list(cleared);
  // An empty one would count as an installed mini-app.
  if (entries.length) await phone.files.makeFolder(path);
  for (const [index, entry] of entries.entries()) {
    progress(`${restoring} (${index}/${entries.length})...`);
    await phone.files.move(entry.path, `${path}/${entry.name}`);
  }
}
