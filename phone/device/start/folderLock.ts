import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import Sqlite from 'better-sqlite3';

const LOOK_EVERY_MS = 50;
const LONGEST_START_MS = 15_000;

const portFile = (dataFolder: string) => join(dataFolder, 'running.json');

/** Keeps two devices off one data folder. The system frees the lock, however its holder ends. */
export class FolderLock {
  private constructor(
    private readonly held: Sqlite.Database,
    private readonly file: string,
  ) {}

  /** Nothing while another device holds the folder. */
  static take(dataFolder: string): FolderLock | undefined {
    const held = new Sqlite(join(dataFolder, 'running.lock'), { timeout: 0 });
    try {
      held.exec('BEGIN EXCLUSIVE');
    } catch (error) {
      held.close();
      if ((error as { code?: string }).code === 'SQLITE_BUSY') return undefined;
      throw error;
    }
    const file = portFile(dataFolder);
    rmSync(file, { force: true });
    return new FolderLock(held, file);
  }

  /** Says where the device can be reached. */
  tell(port: number): void {
    writeFileSync(this.file, JSON.stringify({ port }));
  }

  release(): void {
    rmSync(this.file, { force: true });
    this.held.close();
  }
}

/** The port of the device that holds the folder; it may have only just begun. */
export async function portOfHolder(dataFolder: string): Promise<number> {
  for (let waited = 0; waited < LONGEST_START_MS; waited += LOOK_EVERY_MS) {
    const file = portFile(dataFolder);
    const text = existsSync(file) ? readFileSync(file, 'utf8') : '';
    if (text) return (JSON.parse(text) as { port: number }).port;
    await wait(LOOK_EVERY_MS);
  }
  throw new Error('Veyra already uses this data folder, but has not started. End it and try again.');
}
