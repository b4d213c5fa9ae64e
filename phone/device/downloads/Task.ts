import type { DownloadTask } from '../../ports/downloads.ts';
import type { Path } from '../../ports/paths.ts';
import type { Part } from './fetchRest.ts';

/** A download as it is saved for the next start. */
export interface Task extends DownloadTask, Part {
  destination: Path;
  /** Name of the incomplete file. */
  part: string;
  /** All data has arrived and is synced, but the file isn't at its target yet. */
  isWhole: boolean;
}

export function isTask({ id, part, destination }: Task): boolean {
  return [id, part, destination].every((text) => typeof text === 'string');
}
