import type { Events } from './events.ts';
import type { PcmSound } from './Sherpa.ts';

/** The phone's own voices. Each text ends in exactly one `finish` or `cancel`. */
export interface Speech
  extends Events<{ start: undefined; progress: undefined; finish: undefined; cancel: undefined }> {
  /** "success", or why there is no speech. */
  status(): Promise<string>;
  duck(on: boolean): Promise<void>;
  voices(): Promise<{ id: string; name: string; language: string }[]>;
  speak(text: string, voiceId?: string | null, run?: string): Promise<void>;
  /** What waits is dropped too: this run's, or everything. */
  stop(run?: string): Promise<void>;
}

/** What the page asks of the device where the browser has no voices. */
export interface SpeechPageSide extends Pick<Speech, 'status' | 'voices'> {
  say(text: string, voiceId: string | null, signal: AbortSignal): Promise<PcmSound>;
}
