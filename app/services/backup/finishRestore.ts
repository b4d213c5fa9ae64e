import { phone } from '../../../phone/ports/phone.ts';
import { t } from '../../i18n/translation.ts';
import { Database } from '../database/Database.ts';
import { rememberMissingModels } from '../engines/missingModels.ts';
import { cancelProactiveMessages } from '../notifications/cancelProactiveMessages.ts';
import { NotificationService } from '../notifications/NotificationService.ts';
import { deleteFilesWithoutDocument } from '../references/importing/documentFiles.ts';
import { UserService } from '../settings/UserService.ts';
import { FORMER_WORK, LIVE2D, OWN_FOLDERS, PENDING_RESTORE, PICKED, SHARED_FOLDERS } from './backupFolders.ts';
import { discard } from './discard.ts';
import { restoreSettingsFiles } from './settingsFiles.ts';
import { keysOfUnfinishedWork } from './unfinishedWork.ts';

type Progress = (text: string) => void;

/** Files of vectors, which belong to the rows before the restore. */
const VECTORS = '.vvdb';

/**
 * Called when the database has the rows of a backup. Restores its files and settings. All steps can be repeated, so that
 * the next start can finish an interrupted run.
 */
export async function finishRestore(progress: Progress): Promise<void> {
  // What engines have read of the replaced chats and memories.
  await UserService.clearLLMCaches();
  // Before the settings, because replacing old files frees space, which they need on a full disk.
  for (const { name, path, restoring } of OWN_FOLDERS) {
    if (!(await phone.files.exists(`${PENDING_RESTORE}/${name}`))) continue;
    progress(restoring);
    await phone.files.move(`${PENDING_RESTORE}/${name}`, path);
  }
  await deleteFilesWithoutDocument();
  for (const folder of [...SHARED_FOLDERS, LIVE2D, PICKED]) await restoreFiles(folder, progress);
  await deleteFormerWork();
  await restoreSettingsFiles(PENDING_RESTORE, progress);
  await rememberMissingModels();
  await UserService.deleteAllTasks();
  await cancelProactiveMessages();
  await NotificationService.renewMessageNotices().catch(console.error);
  await (await Database.getInstance()).endRestore();
  await discard(PENDING_RESTORE);
}

/** What was unfinished in chats, characters and scenes that are gone. The settings replace that of the others. */
async function deleteFormerWork(): Promise<void> {
  const file = `${PENDING_RESTORE}/${FORMER_WORK}`;
  if (!(await phone.files.exists(file))) return;
  const former: string[] = JSON.parse(await phone.files.readText(file));
  const present = new Set(await keysOfUnfinishedWork());
  await Promise.all(former.filter((key) => !present.has(key)).map((key) => phone.store.remove(key)));
}

/** Replaces files of the same name; others stay. */
async function restoreFiles(
  { name, path, restoring }: { name: string; path: string; restoring: string },
  progress: Progress,
): Promise<void> {
  const restored = `${PENDING_RESTORE}/${name}`;
  const cleared = `${restored} cleared`;
  if (await phone.files.exists(restored)) {
    const there = (await phone.files.exists(path)) ? await phone.files.list(path) : [];
    const old = there.filter((entry) => entry.name.endsWith(VECTORS));
    await Promise.all(old.map((entry) => phone.files.delete(entry.path)));
    await phone.files.move(restored, cleared);
  }
  if (!(await phone.files.exists(cleared))) return;
  const entries = await phone.files.list(cleared);
  // An empty folder would count as an installed mini-app.
  if (entries.length) await phone.files.makeFolder(path);
  for (const [index, entry] of entries.entries()) {
    progress(`${t(restoring)} (${index}/${entries.length})...`);
    await phone.files.move(entry.path, `${path}/${entry.name}`);
  }
}
