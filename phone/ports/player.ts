import type { Events } from './events.ts';
import type { Path } from './paths.ts';

export interface Sound {
  /** In seconds. */
  duration: number;
  play(): Promise<'ended' | 'stopped'>;
  /** Resolves when it is silent. */
  stop(): Promise<void>;
  release(): Promise<void>;
}

export interface PlayerEvents {
  /** Playback was paused from outside: headphones were removed, or a media key was pressed. */
  silenced: undefined;
}

export interface Player extends Events<PlayerEvents> {
  load(pathOrAsset: Path): Promise<Sound>;
}

/** The error if the browser blocks sound because the user hasn't touched the page yet. */
export const REFUSED = 'The browser plays sounds only after a touch.';
