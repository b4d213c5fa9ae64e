import { appendFile, mkdir, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { inTurn } from '../../ports/inTurn.ts';

/** The engine's log: commands and their results. It never contains texts of the user or the model. */
export class Log {
  /** Clears the files. */
  constructor(private readonly files: readonly string[]) {
    this.each(async (file) => {
      await mkdir(dirname(file), { recursive: true });
      await writeFile(file, '');
    });
  }

  write(line: string): void {
    const text = `${new Date().toISOString()} ${line}\n`;
    this.each((file) => appendFile(file, text));
  }

  /** Resolves when all lines are written. */
  written(): Promise<void> {
    return inTurn(this, () => {});
  }

  /** Ignores errors, because the log files and their folder can be deleted at any time. */
  private each(step: (file: string) => Promise<void>): void {
    inTurn(this, () => Promise.all(this.files.map((file) => step(file).catch(() => {}))));
  }
}
