import type { Events } from './events.ts';

/** The browser's speech recognition. Permanent errors have code 5. */
export interface Recogniser
  extends Events<{
    speechStart: undefined;
    speechEnd: undefined;
    speechRecognised: undefined;
    partialResults: string[];
    results: string[];
    error: { code: number; message: string };
  }> {
  /** Whether this browser recognises the language on this computer. Otherwise it sends the sound to its maker. */
  isLocal(locale: string): Promise<boolean>;
  start(locale: string): Promise<void>;
  stop(): Promise<void>;
  destroy(): Promise<void>;
  removeListeners(): Promise<void>;
}
