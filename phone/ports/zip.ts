import type { Path } from './places.ts';

export interface Zip {
  /** Packs the folder's contents, members at the root, and gives the archive's path. */
  zip(folder: Path, archive: Path): Promise<Path>;
  /** Moves the members in once all are whole: a failure changes nothing. */
  unzip(archive: Path, folder: Path, onProgress?: (fraction: number) => void): Promise<Path>;
}
