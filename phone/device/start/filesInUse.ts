import { chmodSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/**
 * Marks the built files as in use, so that a later start doesn't replace them with a newer version. Returns a function that
 * removes the mark.
 */
export function markFilesInUse(buildFolder: string, port: number): () => void {
  const folder = join(buildFolder, 'running');
  const file = join(folder, `${port}-${process.pid}`);
  try {
    mkdirSync(folder, { recursive: true });
    openToOthers(folder, 0o1777);
    writeFileSync(file, String(process.pid));
    openToOthers(file, 0o644);
    return () => rmSync(file, { force: true });
  } catch {
    // Without write access nobody replaces the files.
    return () => {};
  }
}

/** Other users may start the same installation: they leave their marks in this folder, and read those of others. */
function openToOthers(path: string, mode: number): void {
  try {
    chmodSync(path, mode);
  } catch {
    // It belongs to another user, who has done it.
  }
}
