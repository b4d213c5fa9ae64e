import { moodOf } from './moods.ts';
import { RiveAnimations, type RiveRef } from './RiveAnimations.ts';

/** Directions of the eyes. A random number selects the first entry above it, or none. */
const GLANCES: [below: number, input: string][] = [
  [0.1, 'THINKING LEFT'],
  [0.3, 'THINKING RIGHT'],
  [0.5, 'THINKING UP'],
];
const GLANCE_MS = 2000;

/** For the user's own animations that have the same inputs. Their file names end with "zavazuz.riv". */
export class ZavazuzRiveAnimations extends RiveAnimations {
  private readonly glances = new Set<ReturnType<typeof setTimeout>>();

  constructor(riveRef: RiveRef, phoneWidth: number, phoneHeight: number) {
    super(riveRef, phoneWidth, phoneHeight);
    this.set('IDLE', true);
  }

  override receiveMsgSentiment(label: string): void {
    this.set(['amazed', 'pleased'].includes(moodOf(label)) ? 'SMILE' : 'IDLE', true);
  }

  override startTalking(): void {
    this.set('TALKING', true);
  }

  override stopTalking(): void {
    this.set('TALKING', false);
    this.set('IDLE', true);
  }

  override startThinking(): void {
    const chance = Math.random();
    const [, input] = GLANCES.find(([below]) => chance < below) ?? [];
    if (!input) return;
    this.set(input, true);
    const end = setTimeout(() => {
      this.glances.delete(end);
      this.set(input, false);
    }, GLANCE_MS);
    this.glances.add(end);
  }

  override dispose(): void {
    for (const end of this.glances) clearTimeout(end);
  }
}
