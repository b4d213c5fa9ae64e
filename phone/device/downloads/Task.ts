import type { DownloadTask } from '../../ports/downloads.ts';
import type { Path } from '../../ports/paths.ts';
import type { Part } from './fetchRest.ts';

/** A download as it is kept over restarts. */
export interface Task extends DownloadTask, Part {
  destination: Path;
  /** Name of the file that grows. */
  part: string;
  /** All bytes are here: what is left is to put the file in its place. */
  isWhole: boolean;
}
