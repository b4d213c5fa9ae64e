import { t } from '../../../i18n/translation.ts';
import type { Progress } from '../../subsystems.ts';
import { sleep } from '../../utils/values.ts';

/** How often the page gets time to draw. */
const DRAW_INTERVAL_MS = 100;
const FRAME_MS = 16;

/** Reports the progress of one step. */
export class Reporter {
  private readonly began = Date.now();
  private drawn = 0;

  constructor(private readonly progress: Progress | undefined) {}

  /** `number` is shown, `done` is how many are complete. False when the listener wants to stop. */
  async report(text: string, number: number, total: number, done = number): Promise<boolean> {
    if (!this.progress) return true;
    const answer = this.progress(`${t(text)}${number}/${total}`, done, total, Date.now() - this.began);
    if (Date.now() - this.drawn >= DRAW_INTERVAL_MS) {
      await sleep(FRAME_MS);
      this.drawn = Date.now();
    }
    return answer !== false;
  }
}
