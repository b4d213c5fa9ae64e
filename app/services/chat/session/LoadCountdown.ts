import type { SessionCore } from './SessionCore.ts';

const SECOND_MS = 1000;

/** How long the engine still loads, as far as its progress tells. */
export class LoadCountdown {
  private readonly openedAt = Date.now();
  private timer: ReturnType<typeof setInterval> | undefined;

  constructor(private readonly core: SessionCore) {}

  start(): void {
    this.stop();
    this.timer = setInterval(() => this.core.set({ loadEstimate: this.core.state.loadEstimate - 1 }), SECOND_MS);
  }

  stop(): void {
    clearInterval(this.timer);
    this.timer = undefined;
  }

  report(fraction: number): void {
    const { length } = this.core.params.prompt;
    const processed = Math.floor(fraction * length);
    const seconds = (Date.now() - this.openedAt) / SECOND_MS;
    const loadEstimate =
      this.timer && processed > 0
        ? Math.floor((seconds / processed) * (length - processed))
        : this.core.state.loadEstimate;
    this.core.set({ loadProgress: fraction, loadEstimate });
  }
}
