import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { AppPaths } from '../shared/AppPaths.ts';
import { rename } from '../shared/rename.ts';

/** The content of a job's file. Other properties in the file are kept. */
export interface JobRecord {
  type: string;
  inputJSON: string;
  timeTakenMs: number;
  outputJSON?: string;
  error?: string;
}

export type Outcome = { outputJSON: string; timeTakenMs: number } | { error: string; timeTakenMs: number };

/**
 * A job on disk. The folder that contains the file is the job's state. The file is always complete, even after a power
 * failure.
 */
export class JobFile {
  private text = '';

  constructor(
    private readonly appPaths: AppPaths,
    private readonly folder: string,
    readonly id: string,
  ) {}

  get path(): string {
    return join(this.folder, 'pending', this.id);
  }

  /** Returns undefined if the job isn't pending. Throws if the file isn't a job. */
  async read(): Promise<JobRecord | undefined> {
    const text = await this.current();
    if (text === undefined) return undefined;
    this.text = text;
    const record = parse(text);
    if (typeof record?.type !== 'string' || typeof record.inputJSON !== 'string') {
      throw new Error(`The task ${this.id} can't be read.`);
    }
    return record;
  }

  /** Returns false if the job was replaced or deleted in the meantime. The outcome is then dropped. */
  async finish(record: JobRecord, outcome: Outcome): Promise<boolean> {
    if ((await this.current()) !== this.text) return false;
    const temporary = this.appPaths.temporary();
    await writeFile(temporary, JSON.stringify({ ...record, ...outcome }));
    await this.appPaths.commit(temporary, this.path);
    await this.moveOut('error' in outcome ? 'error' : 'completed');
    return true;
  }

  /** Whether a pending job refers to this file. */
  async isPendingFor(path: string): Promise<boolean> {
    const pending = join(this.folder, 'pending');
    for (const name of await readdir(pending)) {
      const text = await readFile(join(pending, name), 'utf8').catch(() => '');
      if (text.includes(path)) return true;
    }
    return false;
  }

  /** The outcome is written before the file is moved. If a crash happens between the two, only the move is missing. */
  async moveOut(state: 'completed' | 'error'): Promise<void> {
    await rename(this.path, join(this.folder, state, this.id));
  }

  private async current(): Promise<string | undefined> {
    return readFile(this.path, 'utf8').catch((error) => {
      if (error.code === 'ENOENT') return undefined;
      throw error;
    });
  }
}

function parse(text: string): JobRecord | undefined {
  try {
    return JSON.parse(text) ?? undefined;
  } catch {
    return undefined;
  }
}
