import { answerCall, type Call, type Operations } from '../../ports/PendingCalls.ts';
import { outliveTerminal } from './outliveTerminal.ts';

export interface ProcessReport {
  report: unknown;
}

/** Reports progress. Await it before long synchronous work, because the message is sent only then. */
export function report(news: unknown): Promise<void> {
  return new Promise((resolve) => process.send?.({ report: news } satisfies ProcessReport, () => resolve()));
}

/** The inner side of a `WorkerProcess`: answers its calls, and ends together with the device. */
export function serveProcess(operations: Operations): void {
  process.on('message', async (call: Call) => {
    process.send?.(await answerCall(operations, call));
  });
  endWithDevice();
}

/** For each process that the device starts: it ends together with the device, and not with the terminal. */
export function endWithDevice(): void {
  outliveTerminal();
  process.on('disconnect', () => process.exit());
}
