import { phone } from '../../../phone/ports/phone.ts';

const DELAY_MS = 500;

/** Stores the user's changes: a moment after the last one, or at once when the app goes to the background. */
export class DebouncedWriter {
  private pending: (() => Promise<void>) | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private stopListening: (() => void) | undefined;

  /** Replaces a write that is still waiting. */
  schedule(write: () => Promise<void>): void {
    this.pending = write;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.flush(), DELAY_MS);
    this.stopListening ??= phone.appState.on('change', (state) => {
      if (state === 'background') void this.flush();
    });
  }

  /** Runs the waiting write at once. */
  async flush(): Promise<void> {
    await this.cancel()?.().catch(console.error);
  }

  /** Removes the waiting write, and returns it. */
  cancel(): (() => Promise<void>) | undefined {
    const { pending } = this;
    this.pending = undefined;
    clearTimeout(this.timer);
    this.stopListening?.();
    this.stopListening = undefined;
    return pending;
  }
}
