import type { Events } from './events.ts';
import type { PcmSound } from './Sherpa.ts';

export interface PhoneVoice {
  id: string;
  name: string;
  language: string;
  /** The text is sent to the voice's provider. */
  isOnline?: boolean;
}

export interface SpeechEvents {
  start: undefined;
  progress: undefined;
  finish: undefined;
  /** With the reason when the text could not be spoken, and without one when it was stopped. */
  cancel: string | undefined;
}

/**
 * The system's voices. Without a voice or with a language such as "de", a local voice for the interface's or that
 * language is used. Each text ends with exactly one
 * `finish` or `cancel`.
 */
export interface Speech extends Events<SpeechEvents> {
  /** "success", or the reason why speech isn't available. */
  status(): Promise<string>;
  duck(on: boolean): Promise<void>;
  voices(): Promise<PhoneVoice[]>;
  speak(text: string, voice?: string | null, run?: string): Promise<void>;
  /** Also removes waiting texts, either of this run or all. */
  stop(run?: string): Promise<void>;
}

/** Voices of the device, for browsers without their own. */
export interface SpeechPageSide extends Pick<Speech, 'status' | 'voices'> {
  /** `voice` is an id or a language. */
  say(text: string, voice: string, signal: AbortSignal): Promise<PcmSound>;
}
