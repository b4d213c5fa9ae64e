import type { Events } from './events.ts';
import type { Path } from './paths.ts';

export interface Sound {
  /** In seconds. */
  duration: number;
  play(): Promise<'ended' | 'stopped'>;
  /** Done once it is silent. */
  stop(): Promise<void>;
  release(): Promise<void>;
}

export interface PlayerEvents {
  /** From outside: the headphones were pulled out, or one of their buttons has paused a sound. */
  silenced: undefined;
}

export interface Player extends Events<PlayerEvents> {
  load(pathOrAsset: Path): Promise<Sound>;
}

/** The error when the browser blocks sound because the user hasn't touched the page yet. */
export const REFUSED = 'The browser plays sounds only after a touch.';
