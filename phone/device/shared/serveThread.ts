import { parentPort } from 'node:worker_threads';

// biome-ignore lint/suspicious/noExplicitAny: each program names its own values.
export type Operations = Record<string, (...args: any[]) => unknown>;

/** "end": finish and go. */
export type ThreadMessage = 'end' | { id: number; operation: string; args: unknown[] };

export interface ThreadAnswer {
  id: number;
  result?: unknown;
  error?: string;
}

/** The inner end of a `WorkerThread`: answers its calls. */
export function serveThread(operations: Operations, atEnd?: () => Promise<unknown>): void {
  const answer = async ({ id, operation, args }: Exclude<ThreadMessage, 'end'>): Promise<ThreadAnswer> => {
    try {
      return { id, result: await operations[operation]?.(...args) };
    } catch (error) {
      return { id, error: error instanceof Error ? error.message : String(error) };
    }
  };
  const running = new Set<Promise<void>>();
  parentPort?.on('message', async (message: ThreadMessage) => {
    if (message === 'end') {
      // What a library still computes for must not be gone when it is done.
      await Promise.all(running);
      await atEnd?.();
      parentPort?.close();
      return;
    }
    const done = answer(message).then((result) => parentPort?.postMessage(result));
    running.add(done);
    await done;
    running.delete(done);
  });
}
