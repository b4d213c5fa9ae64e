import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import Sqlite from 'better-sqlite3';

const LOOK_EVERY_MS = 50;
const LONGEST_START_MS = 15_000;

const OUTDATED =
  'An earlier version of Veyra is still running. End it with Ctrl+C where it was started. Then start again.';

const portFile = (dataFolder: string) => join(dataFolder, 'running.json');

/** Prevents two devices from using the same data folder. The system releases the lock when the process ends. */
export class FolderLock {
  private constructor(
    private readonly held: Sqlite.Database,
    private readonly file: string,
  ) {}

  /** Nothing while another device holds the folder. */
  static take(dataFolder: string): FolderLock | undefined {
    const lock = join(dataFolder, 'running.lock');
    let held = hold(lock);
    if (held === 'damaged') {
      // The file contains only the lock, and nobody holds it.
      rmSync(lock);
      held = hold(lock);
    }
    if (held === 'damaged') throw new Error(`${lock} can't be used. Delete it and start again.`);
    if (held === 'taken') return undefined;
    const file = portFile(dataFolder);
    rmSync(file, { force: true });
    return new FolderLock(held, file);
  }

  /** Writes down the port for later starts. Errors are only logged, because the device works without it. */
  tell(port: number): void {
    try {
      writeFileSync(this.file, JSON.stringify({ marksFiles: true, port }));
    } catch (error) {
      console.warn(`${this.file} could not be written: ${(error as Error).message}`);
    }
  }

  release(): void {
    rmSync(this.file, { force: true });
    this.held.close();
  }
}

function hold(lock: string): Sqlite.Database | 'taken' | 'damaged' {
  const held = new Sqlite(lock, { timeout: 0 });
  try {
    // A full disk has no room for a journal, and nothing is ever written.
    held.pragma('journal_mode = MEMORY');
    return held.exec('BEGIN EXCLUSIVE');
  } catch (error) {
    held.close();
    const { code = '' } = error as { code?: string };
    if (code === 'SQLITE_BUSY') return 'taken';
    if (/^SQLITE_(NOTADB|CORRUPT)/.test(code)) return 'damaged';
    throw error;
  }
}

/** The port of the device that holds the folder; it may have only just begun. */
export async function portOfHolder(dataFolder: string): Promise<number> {
  for (let waited = 0; waited < LONGEST_START_MS; waited += LOOK_EVERY_MS) {
    const file = portFile(dataFolder);
    // It may not be written completely yet.
    const text = existsSync(file) ? readFileSync(file, 'utf8') : '';
    const [port] = text.match(/(?<="port":)\d+(?=})/) ?? [];
    // Versions that don't mark their files as used can't be found before the new build has replaced them.
    if (port && !text.includes('marksFiles')) throw new Error(OUTDATED);
    if (port) return Number(port);
    await wait(LOOK_EVERY_MS);
  }
  throw new Error('Veyra already uses this data folder, but has not started. End it and try again.');
}
