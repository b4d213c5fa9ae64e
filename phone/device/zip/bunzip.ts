import { availableParallelism } from 'node:os';
import { WorkerThread } from '../shared/WorkerThread.ts';
import type { Bunzip } from './bunzip.worker.ts';
import { findBlocks } from './findBlocks.ts';

const MOST_THREADS = 4;

/** Unpacks a bzip2 file. Uses several threads, because one thread manages only 10 MB per second. */
export async function* bunzip(path: string, onBytes: (bytes: number) => void): AsyncGenerator<Uint8Array> {
  const count = Math.min(MOST_THREADS, availableParallelism());
  const threads = Array.from({ length: count }, () => new WorkerThread<Bunzip>('bunzip.worker'));
  const waiting: Promise<Uint8Array>[] = [];
  let index = 0;
  try {
    for await (const block of findBlocks(path)) {
      const thread = threads[index++ % count] as WorkerThread<Bunzip>;
      const content = thread.call('unpack', block);
      // The error is thrown later, when this block is awaited.
      content.catch(() => {});
      waiting.push(content);
      onBytes(block.bytes.length);
      if (waiting.length > count) yield await (waiting.shift() as Promise<Uint8Array>);
    }
    for (const content of waiting) yield await content;
  } finally {
    await Promise.all(threads.map((thread) => thread.end()));
  }
}
