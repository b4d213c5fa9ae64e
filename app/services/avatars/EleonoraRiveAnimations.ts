import { type Mood, moodOf } from './moods.ts';
import { RiveAnimations, type RiveRef } from './RiveAnimations.ts';

const INPUTS: Record<Mood, string> = {
  amazed: 'SMILE',
  pleased: 'SMILE',
  troubled: 'INTERESTING',
  calm: 'IDLE',
  pensive: 'IDLE',
};

/** How often a thought shows on her face. */
const THOUGHTFUL = 0.1;

/** The princess. Her switches go off by themselves: nobody turns her moods off. */
export class EleonoraRiveAnimations extends RiveAnimations {
  constructor(riveRef: RiveRef, phoneWidth: number, phoneHeight: number) {
    super(riveRef, phoneWidth, phoneHeight);
    this.set('IDLE', true);
  }

  override receiveMsgSentiment(label: string): void {
    this.set(INPUTS[moodOf(label)], true);
  }

  override startTalking(): void {
    this.set('INTERESTING', false);
    this.set('TALKING', true);
    console.log('eleonora start talking');
  }

  override stopTalking(): void {
    this.set('TALKING', false);
    this.set('IDLE', true);
  }

  override startThinking(): void {
    if (Math.random() <= THOUGHTFUL) this.set('INTERESTING', true);
  }
}
