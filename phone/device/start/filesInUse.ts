import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/**
 * Marks the built files as in use, so that a later start doesn't replace them with a newer version. Returns a function that
 * removes the mark.
 */
export function markFilesInUse(buildFolder: string, port: number): () => void {
  const folder = join(buildFolder, 'running');
  const file = join(folder, String(port));
  try {
    mkdirSync(folder, { recursive: true });
    writeFileSync(file, String(process.pid));
    return () => rmSync(file, { force: true });
  } catch {
    // Without write access nobody replaces the files.
    return () => {};
  }
}
