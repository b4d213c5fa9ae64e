import type { Path } from './paths.ts';

export interface Zip {
  /** Packs the folder's contents, members at the root, and gives the archive's path. `others` go below their names. */
  zip(
    folder: Path,
    archive: Path,
    onProgress?: (fraction: number) => void,
    others?: Record<string, Path>,
  ): Promise<Path>;
  /**
   * A ZIP or ".tar.bz2" archive. Moves the members in once all are whole: a failure changes nothing. `largest`: bytes of
   * all members; more of them fail.
   */
  unzip(archive: Path, folder: Path, onProgress?: (fraction: number) => void, largest?: number): Promise<Path>;
}
