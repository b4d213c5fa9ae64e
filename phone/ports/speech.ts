import type { Events } from './events.ts';
import type { PcmSound } from './Sherpa.ts';

export interface PhoneVoice {
  id: string;
  name: string;
  language: string;
  /** The text is sent to the voice's provider. */
  isOnline?: boolean;
}

/**
 * The phone's own voices. By default a local voice for the interface's language speaks. Each text ends in exactly one
 * `finish` or `cancel`.
 */
export interface Speech
  extends Events<{ start: undefined; progress: undefined; finish: undefined; cancel: undefined }> {
  /** "success", or why there is no speech. */
  status(): Promise<string>;
  duck(on: boolean): Promise<void>;
  voices(): Promise<PhoneVoice[]>;
  speak(text: string, voiceId?: string | null, run?: string): Promise<void>;
  /** What waits is dropped too: this run's, or everything. */
  stop(run?: string): Promise<void>;
}

/** What the page asks of the device where the browser has no voices of its own. */
export interface SpeechPageSide extends Pick<Speech, 'status' | 'voices'> {
  /** `voice`: an id, or a language. */
  say(text: string, voice: string, signal: AbortSignal): Promise<PcmSound>;
}
