import { statfs } from 'node:fs/promises';

/** Fails before anything is written where a folder's disk hasn't room for so many bytes. */
export async function ensureSpace(folder: string, bytes: number): Promise<void> {
  const { bavail, bsize } = await statfs(folder);
  if (bytes > bavail * bsize) throw new Error('No space left');
}
