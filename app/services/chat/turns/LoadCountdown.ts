import type { ChatCore } from './ChatCore.ts';

const SECOND_MS = 1000;

/** How long the engine still loads, as far as its progress tells. */
export class LoadCountdown {
  private startedAt = 0;
  private timer: ReturnType<typeof setInterval> | undefined;

  /** A progress of less than one of the `steps` tells nothing about the time. */
  constructor(
    private readonly core: ChatCore,
    private readonly steps: number,
  ) {}

  start(): void {
    this.stop();
    this.startedAt = Date.now();
    this.timer = setInterval(() => this.core.set({ loadEstimate: this.core.state.loadEstimate - 1 }), SECOND_MS);
  }

  stop(): void {
    clearInterval(this.timer);
    this.timer = undefined;
  }

  report(fraction: number): void {
    const { core, steps } = this;
    const done = Math.floor(fraction * steps);
    const seconds = (Date.now() - this.startedAt) / SECOND_MS;
    const isTelling = this.timer && done > 0;
    const loadEstimate = isTelling ? Math.floor((seconds / done) * (steps - done)) : core.state.loadEstimate;
    core.set({ loadProgress: fraction, loadEstimate });
  }
}
