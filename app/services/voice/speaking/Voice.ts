export interface Utterance {
  text: string;
  /** Stops speaking immediately. */
  signal: AbortSignal;
  onStart(): void;
  /** The next text can be passed to the voice. It will be spoken after this one. */
  onReadyForNext(): void;
}

/** The voice of one speaker. */
export interface Voice {
  /** Resolves when the text was spoken or stopped. */
  speak(utterance: Utterance): Promise<void>;
  /** All texts must be stopped before. */
  dispose?(): Promise<void>;
}
