import { access, mkdir, readdir, rm, stat, truncate } from 'node:fs/promises';
import { uptime } from 'node:os';
import { join } from 'node:path';
import { sizeOf } from './fetchRest.ts';
import { SYNC_EVERY_BYTES } from './saveBody.ts';
import type { Task } from './Task.ts';

/** Updates the list after a restart, and deletes files that belong to no download. */
export async function tidy(folder: string, tasks: Task[]): Promise<void> {
  await mkdir(folder, { recursive: true });
  for (const task of tasks) {
    const part = join(folder, task.part);
    // The device stopped after the file was moved to its target.
    if (task.isWhole && !(await exists(part))) task.state = 'DONE';
    if (task.state === 'DONE') continue;
    if (task.state === 'DOWNLOADING') task.state = 'PAUSED';
    if (!task.isWhole) await cutUnsynced(part);
    task.bytesDownloaded = await sizeOf(part);
  }
  const known = new Set(tasks.map((task) => task.part));
  const orphans = (await readdir(folder)).filter((name) => !known.has(name));
  await Promise.all(orphans.map((name) => rm(join(folder, name), { force: true })));
}

const exists = (path: string) =>
  access(path).then(
    () => true,
    () => false,
  );

/** Removes the end of the file, which may be damaged after a power failure. */
async function cutUnsynced(part: string): Promise<void> {
  const found = await stat(part).catch(() => undefined);
  const writtenBeforeBoot = found && Date.now() - found.mtimeMs > uptime() * 1000;
  if (writtenBeforeBoot) await truncate(part, Math.max(0, found.size - SYNC_EVERY_BYTES));
}
