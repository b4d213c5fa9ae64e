/*
 * Drives a Rive figure through named inputs that are switched on and off. Moods share a few
 * inputs, and talking has one of its own, which stays on from `startTalking` until `stopTalking`.
 */
import { type Mood, moodOf } from './moods.ts';
import { RiveAnimations, type RiveRef } from './RiveAnimations.ts';

const INPUTS: Record<Mood, string> = {
  amazed: 'SMILE',
  pleased: 'SMILE',
  troubled: 'INTERESTING',
  calm: 'IDLE',
  pensive: 'IDLE',
};

/** Probability of a thinking expression. */
const THINKING_PROBABILITY = 0.1;

/** For Eleonora. The animation switches the mood inputs off by itself. */
export class EleonoraRiveAnimations extends RiveAnimations {
  constructor(riveRef: RiveRef, phoneWidth: number, phoneHeight: number) {
    super(riveRef, phoneWidth, phoneHeight);
    this.set('IDLE', true);
  }

  override receiveMsgSentiment(label: string): void {
    this.set(INPUTS[moodOf(label)], true);
  }

  override startTalking(): void {
    // A troubled mood or `startThinking` may have switched this on, so it is cleared before the
    // figure talks.
    this.set('INTERESTING', false);
    this.set('TALKING', true);
    console.log('eleonora start talking');
  }

  override stopTalking(): void {
    this.set('TALKING', false);
    this.set('IDLE', true);
  }

  override startThinking(): void {
    // About one call in ten shows the expression; the others change nothing.
    if (Math.random() <= THINKING_PROBABILITY) this.set('INTERESTING', true);
  }
}
