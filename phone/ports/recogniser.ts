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
  start(locale: string): Promise<void>;
  stop(): Promise<void>;
  destroy(): Promise<void>;
  removeListeners(): Promise<void>;
}
