import type { Source } from '../../../../phone/ports/paths.ts';

/** Gets the events of a recogniser. */
export interface RecogniserListener {
  onPartial(text: string): void;
  /** The utterance is over. */
  onFinal(text: string): void;
  /** `isTemporary` means that a restart solves the problem. */
  onFailure(message: string, isTemporary?: boolean): void;
}

/** A recogniser that is ready to listen. */
export interface Recogniser {
  /** May ask the user. */
  isAllowed(): Promise<boolean>;
  start(): Promise<void>;
  stop(): Promise<void>;
  /** Resolves at the end of the file. `onBegin` is called if the file can be read. */
  readFile(path: Source, onBegin: () => void): Promise<void>;
  dispose(): Promise<void>;
}
