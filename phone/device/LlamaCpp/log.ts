import { appendFile, mkdir, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { inTurn } from '../../ports/inTurn.ts';

/** An engine's log: what it was asked to do and how that went, never a text of the user's or the model's. */
export class Log {
  /** Begins anew in each of the files. */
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

  /** Done when all lines are on disk. */
  written(): Promise<void> {
    return inTurn(this, () => {});
  }

  /** A log may vanish at any time, its folder included: nothing else stops for it. */
  private each(step: (file: string) => Promise<void>): void {
    inTurn(this, () => Promise.all(this.files.map((file) => step(file).catch(() => {}))));
  }
}
