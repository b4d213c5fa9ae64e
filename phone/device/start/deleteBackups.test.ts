/*
 * Runs the deletion on a temporary data folder, first without the folder for temporary files and
 * then with one backup among similar names.
 */
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { deleteBackups } from './deleteBackups.ts';

it('deletes shared backups, and nothing else', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'veyra-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  // A new data folder has no such folder yet.
  await deleteBackups(folder);
  const temporary = join(folder, 'roots/temporary');
  await mkdir(temporary, { recursive: true });
  // Listed in sorted order, because the names found later are sorted before they are compared.
  const others = ['a.zip.part', 'backup.zip', 'mood.png', 'my backup_1.veyradata'];
  for (const name of [...others, 'backup_1799000000000.veyradata']) await writeFile(join(temporary, name), '');
  await deleteBackups(folder);
  expect((await readdir(temporary)).sort()).toEqual(others);
});
