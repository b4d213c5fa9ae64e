import type { Picked } from './documents.ts';
import type { Path, Source } from './paths.ts';

/** How `take` fails on a machine without one. */
export const CAMERA_MISSING = 'No camera was found.';

export interface Images {
  pick(options: { media: 'photos' | 'all'; crop?: boolean; multiple?: boolean }): Promise<Picked>;
  take(options: { media: 'photos' | 'all'; crop?: boolean }): Promise<Picked>;
  /** Whether a screen can show it. */
  isPicture(source: Source): Promise<boolean>;
  /** A JPEG copy that fits the square, never enlarged. */
  resize(path: Path, longestSide: number): Promise<Path>;
  /** For lists: a copy whose shorter side is that long. It is kept, and a picture that is hardly larger stands for itself. */
  small(path: Path, side: number): Promise<Path>;
  averageColour(url: string, fallback: string, cacheKey: string): Promise<string>;
  saveToAlbum(path: Path, album: string): Promise<void>;
}
