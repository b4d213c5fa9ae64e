import { t } from '../../../i18n/translation.ts';
import type { Progress } from '../../subsystems.ts';
import { sleep } from '../../utils/values.ts';

/** The screen draws so often between reports. */
const UNDRAWN_MS = 100;
const FRAME_MS = 16;

/** Tells how far one step of a pass has come. */
export class Reporter {
  private readonly began = Date.now();
  private drawn = 0;

  constructor(private readonly progress: Progress | undefined) {}

  /** `number` is the one shown, `done` how many are behind. False when whoever is told wants no more. */
  async report(text: string, number: number, total: number, done = number): Promise<boolean> {
    if (!this.progress) return true;
    const answer = this.progress(`${t(text)}${number}/${total}`, done, total, Date.now() - this.began);
    if (Date.now() - this.drawn >= UNDRAWN_MS) {
      await sleep(FRAME_MS);
      this.drawn = Date.now();
    }
    return answer !== false;
  }
}
