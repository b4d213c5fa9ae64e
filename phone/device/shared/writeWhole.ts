import { closeSync, fsyncSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs';

/** Writes a small file that must never be there in part, closed to others. For the start alone: it holds everything up. */
export function writeWhole(file: string, content: string | Uint8Array): void {
  const growing = `${file}.new`;
  try {
    const handle = openSync(growing, 'w', 0o600);
    try {
      writeFileSync(handle, content);
      fsyncSync(handle);
    } finally {
      closeSync(handle);
    }
    renameSync(growing, file);
  } catch (error) {
    rmSync(growing, { force: true });
    throw error;
  }
}
