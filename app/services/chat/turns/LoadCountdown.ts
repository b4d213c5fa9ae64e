import type { ChatCore } from './ChatCore.ts';

const SECOND_MS = 1000;

/** Estimates from the load progress how many seconds are left. */
export class LoadCountdown {
  private startedAt = 0;
  private timer: ReturnType<typeof setInterval> | undefined;

  constructor(private readonly core: ChatCore) {}

  start(): void {
    this.stop();
    this.startedAt = Date.now();
    this.timer = setInterval(() => this.core.set({ loadEstimate: this.core.state.loadEstimate - 1 }), SECOND_MS);
  }

  stop(): void {
    clearInterval(this.timer);
    this.timer = undefined;
  }

  /** A progress of less than one step is too small for an estimate. */
  report(fraction: number, steps = 100): void {
    const { core } = this;
    const done = Math.floor(fraction * steps);
    const seconds = (Date.now() - this.startedAt) / SECOND_MS;
    const canEstimate = this.timer && done > 0;
    const loadEstimate = canEstimate ? Math.floor((seconds / done) * (steps - done)) : core.state.loadEstimate;
    core.set({ loadProgress: fraction, loadEstimate });
  }
}
