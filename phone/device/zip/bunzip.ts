import { availableParallelism } from 'node:os';
import { WorkerThread } from '../shared/WorkerThread.ts';
import type { Bunzip } from './bunzip.worker.ts';
import { findBlocks } from './findBlocks.ts';

const MOST_THREADS = 4;

/** The content of a bzip2 file. Its blocks are unpacked side by side: one thread gives no more than 10 MB a second. */
export async function* bunzip(path: string, onBytes: (bytes: number) => void): AsyncGenerator<Uint8Array> {
  const count = Math.min(MOST_THREADS, availableParallelism());
  const threads = Array.from({ length: count }, () => new WorkerThread<Bunzip>('bunzip.worker'));
  const waiting: Promise<Uint8Array>[] = [];
  let index = 0;
  try {
    for await (const block of findBlocks(path)) {
      const thread = threads[index++ % count] as WorkerThread<Bunzip>;
      const content = thread.call('unpack', block);
      // Its failure is told when its turn comes.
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
