import type { Path } from './paths.ts';

/** How a program wrote names that aren't in UTF-8. Western ones used the first, Japanese ones the second. */
export type OldLetters = 'cp437' | 'shift_jis';

export interface Zip {
  /**
   * Packs a folder's contents and returns the archive's path. `others` are further folders, by their name in the
   * archive.
   */
  zip(
    folder: Path,
    archive: Path,
    onProgress?: (fraction: number) => void,
    others?: Record<string, Path>,
  ): Promise<Path>;
  /**
   * Unpacks a ZIP or ".tar.bz2" archive. If it fails, the folder isn't changed. `largest` is the maximum size of all
   * files in bytes.
   */
  unzip(
    archive: Path,
    folder: Path,
    onProgress?: (fraction: number) => void,
    largest?: number,
    letters?: OldLetters,
  ): Promise<Path>;
}
