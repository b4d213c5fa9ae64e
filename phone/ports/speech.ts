import type { Events } from './events.ts';

/** The phone's own voices. Each text ends in exactly one `finish` or `cancel`. */
export interface Speech
  extends Events<{ start: undefined; progress: undefined; finish: undefined; cancel: undefined }> {
  /** "success", or why there is no speech. */
  status(): Promise<string>;
  duck(on: boolean): Promise<void>;
  voices(): Promise<{ id: string; name: string; language: string }[]>;
  speak(text: string, voiceId?: string | null, run?: string): Promise<void>;
  stop(): Promise<void>;
}
