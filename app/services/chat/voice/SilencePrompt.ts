/** Each wait is longer than the one before, by this factor. */
const GROWTH = 1.3;

/** Lets the character speak when the user has been silent for a while. */
export class SilencePrompt {
  private count = 0;
  private delayMs = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  /** `seconds`: 0 for never. */
  constructor(
    private readonly settings: { seconds: number; prompt: string },
    private readonly isUserSpeaking: () => boolean,
    private readonly breakSilence: (prompt: string) => void,
  ) {}

  /** Called when listening starts. */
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
      if (this.isUserSpeaking()) this.wait();
      else this.breakSilence(this.settings.prompt.replaceAll('{{time}}', (this.delayMs / 1000).toFixed(0)));
    }, this.delayMs);
  }
}
