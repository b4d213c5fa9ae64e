import { open } from 'node:fs/promises';
import { dirname } from 'node:path';
import { ensureSpace } from '../shared/diskSpace.ts';
import type { Answer } from '../shared/outgoing.ts';

/** A power cut costs no more than this, and the last sync is short. */
export const SYNC_EVERY_BYTES = 32 << 20;

/** Bytes of an answer that was asked for unpacked; 0 when unknown. */
export function bodyLength({ headers }: Answer): number {
  const isPacked = headers['content-encoding'] && headers['content-encoding'] !== 'identity';
  return isPacked ? 0 : Number(headers['content-length'] ?? 0);
}

/** Writes what arrives to the end of a file, in constant memory. */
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
    } finally {
      await file.close();
    }
  } finally {
    answer.cancel();
  }
}
