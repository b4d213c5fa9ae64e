import { phone } from '../../../phone/ports/phone.ts';

const DELAY_MS = 500;
const LONGEST_DELAY_MS = 5000;

/**
 * Stores the user's changes: a moment after the last one, every few seconds while they go on, or at once when the app
 * goes to the background.
 */
export class DebouncedWriter {
  private pending: (() => Promise<void>) | undefined;
  private pendingSince = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private stopListening: (() => void) | undefined;
  /** How often a write was taken away. One that fails after that isn't tried again. */
  private cancelled = 0;

  /** Replaces a write that is still waiting. */
  schedule(write: () => Promise<void>): void {
    if (!this.pending) this.pendingSince = Date.now();
    this.pending = write;
    clearTimeout(this.timer);
    const longest = this.pendingSince + LONGEST_DELAY_MS - Date.now();
    this.wait(Math.min(DELAY_MS, longest));
  }

  /** Runs the waiting write at once. */
  async flush(): Promise<void> {
    await this.cancel()?.().catch(console.error);
  }

  /** Removes the waiting write, and returns it. */
  cancel(): (() => Promise<void>) | undefined {
    const { pending } = this;
    this.cancelled++;
    this.pending = undefined;
    clearTimeout(this.timer);
    this.stopListening?.();
    this.stopListening = undefined;
    return pending;
  }

  private wait(delay: number): void {
    this.timer = setTimeout(() => void this.write(), delay);
    this.stopListening ??= phone.appState.on('change', (state) => {
      if (state === 'background') void this.write();
    });
  }

  /** What can't be stored, such as while the phone is out of reach, is tried again. */
  private async write(): Promise<void> {
    const write = this.cancel();
    const { cancelled } = this;
    try {
      await write?.();
    } catch (error) {
      console.error(error);
      if (this.pending || cancelled !== this.cancelled) return;
      this.pending = write;
      this.pendingSince = Date.now();
      this.wait(LONGEST_DELAY_MS);
    }
  }
}
