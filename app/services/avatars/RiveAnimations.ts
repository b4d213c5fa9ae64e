/** Sets the inputs of an animation. */
export interface RiveRef {
  setInputState(stateMachine: string, input: string, value: boolean | number): void;
  fireState(stateMachine: string, input: string): void;
}

/** All animations have their inputs in this state machine. */
export const STATE_MACHINE = 'State Machine 1';

/** Converts events of a chat into inputs of an animation. Subclasses override the events that they support. */
export abstract class RiveAnimations {
  constructor(
    private readonly riveRef: RiveRef,
    private readonly phoneWidth: number,
    private readonly phoneHeight: number,
  ) {}

  /** The label is the mood of the latest text. */
  receiveMsgSentiment(_label: string): void {}
  startTalking(): void {}
  stopTalking(): void {}
  startThinking(): void {}
  /** Stops timers. */
  dispose(): void {}

  getRiveStyles() {
    return { position: 'absolute', width: this.phoneWidth, height: this.phoneHeight } as const;
  }

  /** Fills the player. The edges may be cut off. */
  getRiveFit(): 'cover' {
    return 'cover';
  }

  protected set(input: string, value: boolean | number): void {
    this.riveRef.setInputState(STATE_MACHINE, input, value);
  }

  protected fire(input: string): void {
    this.riveRef.fireState(STATE_MACHINE, input);
  }
}
