import { open } from 'node:fs/promises';
import { dirname } from 'node:path';
import { ensureSpace } from '../shared/diskSpace.ts';
import type { Answer } from '../shared/outgoing.ts';

/** Written data is synced in steps of this size, so a power failure can't destroy more than that. */
export const SYNC_EVERY_BYTES = 32 << 20;

/** The length of an uncompressed response in bytes. 0 if unknown. */
export function bodyLength({ headers }: Answer): number {
  const isPacked = headers['content-encoding'] && headers['content-encoding'] !== 'identity';
  return isPacked ? 0 : Number(headers['content-length'] ?? 0);
}

/** Appends a response to a file without keeping it in memory. */
export async function saveBody(answer: Answer, path: string, onWritten: (bytes: number) => void): Promise<void> {
  try {
    await ensureSpace(dirname(path), bodyLength(answer));
    const file = await open(path, 'a');
    try {
      let unsynced = 0;
      for await (const bytes of answer.body) {
        await file.appendFile(bytes);
        onWritten(bytes.length);
        unsynced += bytes.length;
        if (unsynced < SYNC_EVERY_BYTES) continue;
        await file.datasync();
        unsynced = 0;
      }
      await file.datasync();
    } finally {
      await file.close();
    }
  } finally {
    answer.cancel();
  }
}
