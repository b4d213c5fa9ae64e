import { RiveAnimations, type RiveRef } from './RiveAnimations.ts';

/** In milliseconds. */
const SHORTEST_PAUSE = 5000;
const LONGEST_PAUSE = 10_000;

/** The assistant's sign: awake, and now and then it sparkles. */
export class VeyraRiveAnimations extends RiveAnimations {
  private timeoutRef: ReturnType<typeof setTimeout> | undefined;

  constructor(riveRef: RiveRef, phoneWidth: number, phoneHeight: number) {
    super(riveRef, phoneWidth, phoneHeight);
    this.set('talking_state', true);
    this.pulse();
  }

  override dispose(): void {
    clearTimeout(this.timeoutRef);
  }

  private pulse(): void {
    const pause = SHORTEST_PAUSE + Math.floor(Math.random() * (LONGEST_PAUSE - SHORTEST_PAUSE + 1));
    this.timeoutRef = setTimeout(() => {
      this.fire('Particles');
      this.pulse();
    }, pause);
  }
}
