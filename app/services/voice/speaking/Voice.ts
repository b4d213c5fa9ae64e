export interface Utterance {
  text: string;
  /** Whoever gives it wants silence at once. */
  signal: AbortSignal;
  onStart(): void;
  /** The voice can take the next text: it won't be heard before this one is over. */
  onReadyForNext(): void;
}

/** One voice, as one speaker uses it. */
export interface Voice {
  /** Done when the text has been heard, or was stopped. */
  speak(utterance: Utterance): Promise<void>;
  /** Everything it spoke is stopped by then. */
  dispose?(): Promise<void>;
}
