/*
 * Opens a new folder to others, restricts it, then compares the rights of the folder and of a file
 * written afterwards.
 */
import { chmod, mkdtemp, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { restrictAccess } from './restrictAccess.ts';

it('closes a folder that was open to others, and what is written there later', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'veyra-'));
  // The mask belongs to the whole process, so it is put back after the test.
  const usual = process.umask(0o022);
  onTestFinished(async () => {
    process.umask(usual);
    await rm(folder, { recursive: true });
  });
  await chmod(folder, 0o755);
  restrictAccess(folder);
  await writeFile(join(folder, 'file'), '');
  const modes = await Promise.all([folder, join(folder, 'file')].map(async (path) => (await stat(path)).mode & 0o777));
  // 0o755 without 0o077 leaves 0o700, and a new file's 0o666 leaves 0o600.
  expect(modes).toEqual([0o700, 0o600]);
});
