/** The player of an animation, as far as its inputs go. */
export interface RiveRef {
  setInputState(stateMachine: string, input: string, value: boolean | number): void;
  fireState(stateMachine: string, input: string): void;
}

/** Every figure has its inputs there. */
export const STATE_MACHINE = 'State Machine 1';

/** Turns what happens in a chat into the inputs of one animation. What a figure has no answer to does nothing. */
export abstract class RiveAnimations {
  constructor(
    private readonly riveRef: RiveRef,
    private readonly phoneWidth: number,
    private readonly phoneHeight: number,
  ) {}

  /** The mood of the latest text, by its label. */
  receiveMsgSentiment(_label: string): void {}
  startTalking(): void {}
  stopTalking(): void {}
  startThinking(): void {}
  /** Ends what runs by itself. */
  dispose(): void {}

  getRiveStyles() {
    return { position: 'absolute', width: this.phoneWidth, height: this.phoneHeight } as const;
  }

  /** It fills the player; what hangs over is cut off. */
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
