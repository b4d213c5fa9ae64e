import { chmodSync, mkdirSync, statSync } from 'node:fs';

const OTHERS = 0o077;

/** Makes the data folder, and all files written from now on, accessible to this user only. */
export function restrictAccess(dataFolder: string): void {
  process.umask(OTHERS);
  mkdirSync(dataFolder, { recursive: true });
  const { mode } = statSync(dataFolder);
  if (process.platform === 'win32' || !(mode & OTHERS)) return;
  try {
    chmodSync(dataFolder, mode & ~OTHERS);
  } catch {
    // Some file systems have no permissions.
    console.warn(`Other users of this machine may read ${dataFolder}: it can't be closed to them.`);
  }
}
