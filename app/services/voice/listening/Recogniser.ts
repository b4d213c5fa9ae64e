/** Gets the events of a recogniser. */
export interface RecogniserListener {
  onPartial(text: string): void;
  /** The utterance is over. */
  onFinal(text: string): void;
  /** `isTemporary` means that a restart solves the problem. */
  onFailure(message: string, isTemporary?: boolean): void;
  onFileComplete(): void;
}

/** A recogniser that is ready to listen. */
export interface Recogniser {
  /** May ask the user. */
  isAllowed(): Promise<boolean>;
  start(): Promise<void>;
  stop(): Promise<void>;
  readFile(path: string): Promise<void>;
  dispose(): Promise<void>;
}
