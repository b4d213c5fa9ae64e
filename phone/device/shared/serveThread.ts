import { parentPort } from 'node:worker_threads';
import { answerCall, type Call, type Operations } from '../../ports/PendingCalls.ts';

/** "end" asks the thread to finish its work and exit. */
export type ThreadMessage = 'end' | Call;

/** The inner side of a `WorkerThread`: answers its calls. */
export function serveThread(operations: Operations, atEnd?: () => Promise<unknown>): void {
  const running = new Set<Promise<void>>();
  parentPort?.on('message', async (message: ThreadMessage) => {
    if (message === 'end') {
      // Native code must finish before the thread ends.
      await Promise.all(running);
      await atEnd?.();
      parentPort?.close();
      return;
    }
    const done = answerCall(operations, message).then((answer) => parentPort?.postMessage(answer));
    running.add(done);
    await done;
    running.delete(done);
  });
}
