import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { BACKUP_NAME } from '../../ports/paths.ts';

/** Deletes backups that the user has shared. Other files in the folder may still be needed. */
export async function deleteBackups(dataFolder: string): Promise<void> {
  const folder = join(dataFolder, 'roots/temporary');
  const names = await readdir(folder).catch(() => []);
  for (const name of names.filter((name) => BACKUP_NAME.test(name))) {
    await rm(join(folder, name), { force: true }).catch((error) => console.warn(`${name} is left: ${error.message}`));
  }
}
