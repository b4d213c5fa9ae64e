/** Each wait is so much longer than the one before. */
const GROWTH = 1.3;

/** Has the character speak when the user says nothing for a while. */
export class SilencePrompt {
  private count = 0;
  private delayMs = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  /** `seconds`: 0 for never. `isHeard`: the user is speaking right now. */
  constructor(
    private readonly settings: { seconds: number; prompt: string },
    private readonly isHeard: () => boolean,
    private readonly breakSilence: (prompt: string) => void,
  ) {}

  /** The user is listened to from now on. */
  start(): void {
    this.stop();
    const { seconds } = this.settings;
    if (seconds <= 0) return;
    this.delayMs = seconds * 1000 * GROWTH ** ++this.count;
    this.wait();
  }

  stop(): void {
    clearTimeout(this.timer);
  }

  private wait(): void {
    this.timer = setTimeout(() => {
      if (this.isHeard()) this.wait();
      else this.breakSilence(this.settings.prompt.replaceAll('{{time}}', (this.delayMs / 1000).toFixed(0)));
    }, this.delayMs);
  }
}
