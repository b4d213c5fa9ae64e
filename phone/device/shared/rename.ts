import { renameSync } from 'node:fs';
import { rename as renameOnce } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';

const LOCKED = ['EPERM', 'EACCES', 'EBUSY'];
const PAUSE_MS = 100;
const MOST_TRIES = 60;

/** On Windows, a new file can't be moved while a virus scanner reads it. This takes a few seconds at most. */
const mayPass = (error: unknown, tries: number) =>
  process.platform === 'win32' && tries < MOST_TRIES && LOCKED.includes((error as NodeJS.ErrnoException).code ?? '');

export async function rename(from: string, to: string): Promise<void> {
  for (let tries = 1; ; tries++) {
    try {
      return await renameOnce(from, to);
    } catch (error) {
      if (!mayPass(error, tries)) throw error;
      await wait(PAUSE_MS);
    }
  }
}

/** The synchronous version, which blocks the thread. */
export function renameNow(from: string, to: string): void {
  for (let tries = 1; ; tries++) {
    try {
      renameSync(from, to);
      return;
    } catch (error) {
      if (!mayPass(error, tries)) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS);
    }
  }
}
