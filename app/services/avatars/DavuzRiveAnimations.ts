import { type Mood, moodOf } from './moods.ts';
import { RiveAnimations, type RiveRef } from './RiveAnimations.ts';

/** The values of "state_master". */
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
const TALKING: Record<BaseState, DavuzState> = {
  idle: DavuzState.TALKING_HAPPY,
  surprise: DavuzState.TALKING_SURPRISE,
  joy: DavuzState.TALKING_JOY,
  sad: DavuzState.TALKING_SAD,
};

/** How often she looks away in thought instead: always, never, or else. */
const THOUGHTFUL: Partial<Record<Mood, number>> = { pensive: 1, troubled: 0 };
const USUALLY_THOUGHTFUL = 0.3;

/** The young painter: one number says what she does. */
export class DavuzRiveAnimations extends RiveAnimations {
  private lastBaseState: BaseState = 'idle';

  constructor(riveRef: RiveRef, phoneWidth: number, phoneHeight: number) {
    super(riveRef, phoneWidth, phoneHeight);
    this.show(DavuzState.IDLE);
  }

  override receiveMsgSentiment(label: string): void {
    const mood = moodOf(label);
    this.lastBaseState = BASE_STATES[mood];
    const thoughtful = THOUGHTFUL[mood] ?? USUALLY_THOUGHTFUL;
    const chance = Math.random();
    if (thoughtful === 0 || chance > thoughtful) this.show(RESTING[this.lastBaseState]);
    else this.show(chance > thoughtful / 2 ? DavuzState.THINKING_LEFT : DavuzState.THINKING_RIGHT);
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
