import { appendFile, mkdir, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';

/** An engine's log: what it was asked to do and how that went, never a text of the user's or the model's. */
export class Log {
  private last: Promise<void>;

  /** Begins anew in each of the files. */
  constructor(private readonly files: readonly string[]) {
    this.last = this.each(async (file) => {
      await mkdir(dirname(file), { recursive: true });
      await writeFile(file, '');
    });
  }

  write(line: string): void {
    const text = `${new Date().toISOString()} ${line}\n`;
    this.last = this.last.then(() => this.each((file) => appendFile(file, text)));
  }

  /** Done when all lines are on disk. */
  written(): Promise<void> {
    return this.last;
  }

  /** A log may vanish at any time, its folder included: nothing else stops for it. */
  private async each(step: (file: string) => Promise<void>): Promise<void> {
    await Promise.all(this.files.map((file) => step(file).catch(() => {})));
  }
}
