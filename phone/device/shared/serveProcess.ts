import { answerCall, type Call, type Operations } from '../../ports/PendingCalls.ts';

export interface ProcessReport {
  report: unknown;
}

/** Says how far the work is. Done when it is on its way, also while the next step keeps this process busy. */
export function report(news: unknown): Promise<void> {
  return new Promise((resolve) => process.send?.({ report: news } satisfies ProcessReport, () => resolve()));
}

/** The inner end of a `WorkerProcess`: answers its calls, and ends with the device. */
export function serveProcess(operations: Operations): void {
  process.on('message', async (call: Call) => {
    process.send?.(await answerCall(operations, call));
  });
  process.on('disconnect', () => process.exit());
}
