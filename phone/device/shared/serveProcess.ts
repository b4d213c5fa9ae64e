import type { Operations, ThreadAnswer, ThreadMessage } from './serveThread.ts';

/** The inner end of a `WorkerProcess`: answers its calls, and ends with the device. */
export function serveProcess(operations: Operations): void {
  process.on('message', async ({ id, operation, args }: Exclude<ThreadMessage, 'end'>) => {
    const answer: ThreadAnswer = { id };
    try {
      answer.result = await operations[operation]?.(...args);
    } catch (error) {
      answer.error = error instanceof Error ? error.message : String(error);
    }
    process.send?.(answer);
  });
  process.on('disconnect', () => process.exit());
}
