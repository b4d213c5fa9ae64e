import type { Path } from './places.ts';

export interface Sound {
  play(): Promise<'ended' | 'stopped'>;
  /** Done once it is silent. */
  stop(): Promise<void>;
  release(): Promise<void>;
}

export interface Player {
  load(pathOrAsset: Path): Promise<Sound>;
}
