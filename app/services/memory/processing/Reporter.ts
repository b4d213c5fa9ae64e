import type { Progress } from '../../subsystems.ts';
import { sleep } from '../../utils/values.ts';

/** The screen draws between two reports. */
const FRAME_MS = 16;

/** Tells how far one step of a pass has come. */
export class Reporter {
  private readonly began = Date.now();

  constructor(private readonly progress: Progress | undefined) {}

  async report(text: string, done: number, total: number): Promise<void> {
    if (!this.progress) return;
    this.progress(`${text}${done}/${total}`, done, total, Date.now() - this.began);
    await sleep(FRAME_MS);
  }
}
