/*
 * Drives a Rive figure through one number that selects its pose. A sentiment label is turned into
 * a mood and the mood into a base state, which is remembered, because the later talking and
 * resting poses are looked up from it. A thinking pose may be shown instead of the mood, but the
 * remembered state is still that of the mood.
 */
import { type Mood, moodOf } from './moods.ts';
import { RiveAnimations, type RiveRef } from './RiveAnimations.ts';

/** Values of the input "state_master". */
export enum DavuzState {
  IDLE = 0,
  SAD = 1,
  SURPRISE = 2,
  JOY = 3,
  TALKING_HAPPY = 4,
  TALKING_SAD = 5,
  THINKING_RIGHT = 6,
  THINKING_LEFT = 7,
  TALKING_SURPRISE = 8,
  TALKING_JOY = 9,
  THINKING_RIGHT_TALKING = 10,
  THINKING_LEFT_TALKING = 11,
}

type BaseState = 'idle' | 'surprise' | 'joy' | 'sad';

const BASE_STATES: Record<Mood, BaseState> = {
  amazed: 'surprise',
  pleased: 'joy',
  troubled: 'sad',
  calm: 'idle',
  pensive: 'idle',
};
const RESTING: Record<BaseState, DavuzState> = {
  idle: DavuzState.IDLE,
  surprise: DavuzState.SURPRISE,
  joy: DavuzState.JOY,
  sad: DavuzState.SAD,
};
/**
 * Idle has no talking pose of its own and uses the happy one.
 */
const TALKING: Record<BaseState, DavuzState> = {
  idle: DavuzState.TALKING_HAPPY,
  surprise: DavuzState.TALKING_SURPRISE,
  joy: DavuzState.TALKING_JOY,
  sad: DavuzState.TALKING_SAD,
};

/** Probability that she shows a thinking pose instead of the mood. */
const THINKING_PROBABILITY: Partial<Record<Mood, number>> = { pensive: 1, troubled: 0 };
/**
 * Applies to the moods without an entry above: amazed, pleased and calm.
 */
const DEFAULT_THINKING_PROBABILITY = 0.3;

/** For Davuz. One numeric input sets the pose. */
export class DavuzRiveAnimations extends RiveAnimations {
  private lastBaseState: BaseState = 'idle';

  constructor(riveRef: RiveRef, phoneWidth: number, phoneHeight: number) {
    super(riveRef, phoneWidth, phoneHeight);
    this.show(DavuzState.IDLE);
  }

  override receiveMsgSentiment(label: string): void {
    const mood = moodOf(label);
    this.lastBaseState = BASE_STATES[mood];
    // `??` keeps the 0 of "troubled", which `||` would replace with 0.3.
    const probability = THINKING_PROBABILITY[mood] ?? DEFAULT_THINKING_PROBABILITY;
    const random = Math.random();
    // `Math.random()` can return 0, which isn't greater than 0, so a probability of 0 needs its
    // own check. With 0.3, a number above 0.3 shows the mood, one above 0.15 thinks to the left,
    // and the rest to the right.
    if (probability === 0 || random > probability) this.show(RESTING[this.lastBaseState]);
    else this.show(random > probability / 2 ? DavuzState.THINKING_LEFT : DavuzState.THINKING_RIGHT);
  }

  override startTalking(): void {
    this.show(TALKING[this.lastBaseState]);
  }

  override stopTalking(): void {
    this.show(RESTING[this.lastBaseState]);
  }

  private show(state: DavuzState): void {
    this.set('state_master', state);
  }
}
