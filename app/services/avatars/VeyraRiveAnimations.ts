/*
 * Keeps one input on and fires another at random intervals, with a timer that starts its successor
 * when it ends. Only the latest timer is pending, so `dispose` needs to clear just one.
 */
import { RiveAnimations, type RiveRef } from './RiveAnimations.ts';

const MIN_PAUSE_MS = 5000;
const MAX_PAUSE_MS = 10_000;

/** For the assistant. Sparks appear at random intervals. */
export class VeyraRiveAnimations extends RiveAnimations {
  private timeoutRef: ReturnType<typeof setTimeout> | undefined;

  constructor(riveRef: RiveRef, phoneWidth: number, phoneHeight: number) {
    super(riveRef, phoneWidth, phoneHeight);
    this.set('talking_state', true);
    this.scheduleSparks();
  }

  override dispose(): void {
    clearTimeout(this.timeoutRef);
  }

  private scheduleSparks(): void {
    // The + 1 lets both limits occur: 0 gives 5000, and 0.9999 gives 5000 + floor(5000.4999) =
    // 10000.
    const pause = MIN_PAUSE_MS + Math.floor(Math.random() * (MAX_PAUSE_MS - MIN_PAUSE_MS + 1));
    this.timeoutRef = setTimeout(() => {
      this.fire('Particles');
      this.scheduleSparks();
    }, pause);
  }
}
