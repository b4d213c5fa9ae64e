import { chmodSync, mkdirSync, statSync } from 'node:fs';

const OTHERS = 0o077;

/** Only this user gets into the data folder, and so it is with everything written from now on. */
export function closeToOthers(dataFolder: string): void {
  process.umask(OTHERS);
  mkdirSync(dataFolder, { recursive: true });
  const { mode } = statSync(dataFolder);
  if (process.platform === 'win32' || !(mode & OTHERS)) return;
  try {
    chmodSync(dataFolder, mode & ~OTHERS);
  } catch {
    // Some disks know no rights.
    console.warn(`Other users of this machine may read ${dataFolder}: it can't be closed to them.`);
  }
}
