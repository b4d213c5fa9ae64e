import type { Operations, ThreadAnswer, ThreadMessage } from './serveThread.ts';

export interface ProcessReport {
  report: unknown;
}

/** Says how far the work is. Done when it is on its way, also while the next step keeps this process busy. */
export function report(news: unknown): Promise<void> {
  return new Promise((resolve) => process.send?.({ report: news } satisfies ProcessReport, () => resolve()));
}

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
