/** What a recogniser tells. */
export interface Hearing {
  onPartial(text: string): void;
  /** The utterance is over. */
  onFinal(text: string): void;
  /** `isPassing`: it only has to be started again. */
  onFailure(message: string, isPassing?: boolean): void;
  onFileComplete(): void;
}

/** One that is ready to listen. */
export interface Recogniser {
  start(): Promise<void>;
  stop(): Promise<void>;
  readFile(path: string): Promise<void>;
  dispose(): Promise<void>;
}
