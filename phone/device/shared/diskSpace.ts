import { statfs } from 'node:fs/promises';

/** Throws if the folder's disk has less than this number of bytes free. */
export async function ensureSpace(folder: string, bytes: number): Promise<void> {
  const { bavail, bsize } = await statfs(folder);
  if (bytes > bavail * bsize) throw new Error('No space left');
}
