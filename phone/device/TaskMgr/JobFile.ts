import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { AppPaths } from '../shared/AppPaths.ts';
import { rename } from '../shared/rename.ts';

/** What a job's file holds. Whatever else stands in it is kept. */
export interface JobRecord {
  type: string;
  inputJSON: string;
  timeTakenMs: number;
  outputJSON?: string;
  error?: string;
}

export type Outcome = { outputJSON: string; timeTakenMs: number } | { error: string; timeTakenMs: number };

/** One job on disk. It lies in one of the folders at any moment, whole, also after a power cut. */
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

  /** Nothing when it isn't pending; fails when it is no job. */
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

  /** False when the job was replaced or deleted in the meantime: the outcome is dropped. */
  async finish(record: JobRecord, outcome: Outcome): Promise<boolean> {
    if ((await this.current()) !== this.text) return false;
    const temporary = this.appPaths.temporary();
    await writeFile(temporary, JSON.stringify({ ...record, ...outcome }));
    await this.appPaths.commit(temporary, this.path);
    await this.moveOut('error' in outcome ? 'error' : 'completed');
    return true;
  }

  /** Whether any pending job has to do with this file. */
  async isPendingFor(path: string): Promise<boolean> {
    const pending = join(this.folder, 'pending');
    for (const name of await readdir(pending)) {
      const text = await readFile(join(pending, name), 'utf8').catch(() => '');
      if (text.includes(path)) return true;
    }
    return false;
  }

  /** The outcome stands in the file before the file moves, so a job that was cut off between the two only has to move. */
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
