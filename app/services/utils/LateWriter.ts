import { phone } from '../../../phone/ports/phone.ts';

const WRITTEN_AFTER_MS = 500;

/** Stores what the user changes: a moment after his last change, and at once before the page may be gone. */
export class LateWriter {
  private pending: (() => Promise<void>) | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private stopListening: (() => void) | undefined;

  /** Takes the place of what still waits. */
  later(write: () => Promise<void>): void {
    this.pending = write;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.flush(), WRITTEN_AFTER_MS);
    this.stopListening ??= phone.appState.on('change', (state) => {
      if (state === 'background') void this.flush();
    });
  }

  /** Nothing waits any longer. */
  async flush(): Promise<void> {
    await this.drop()?.().catch(console.error);
  }

  /** Nothing is written any more. Gives what would have been. */
  drop(): (() => Promise<void>) | undefined {
    const { pending } = this;
    this.pending = undefined;
    clearTimeout(this.timer);
    this.stopListening?.();
    this.stopListening = undefined;
    return pending;
  }
}
