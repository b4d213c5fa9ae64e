import type { DownloadTask } from '../../ports/downloads.ts';
import type { Path } from '../../ports/places.ts';

/** A download as it is kept over restarts. */
export interface Task extends DownloadTask {
  url: string;
  destination: Path;
  /** Name of the file that grows. */
  part: string;
  /** By which the server tells whether its file is still the same one; "" when it has no such mark. */
  validator: string;
  /** All bytes are here: what is left is to put the file in its place. */
  isWhole: boolean;
}
