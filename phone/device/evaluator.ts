import type { Evaluator } from '../ports/evaluator.ts';
import type { DeviceContext } from './context.ts';
import type { EvaluatorThread } from './evaluator/evaluator.worker.ts';
import { WorkerThread } from './shared/WorkerThread.ts';

/** The engine ends code after a second by itself, unless that sits in one long operation of the language. */
const LONGEST_MS = 3000;

export function createEvaluator({ page, onClose }: DeviceContext): Evaluator {
  const thread = new WorkerThread<EvaluatorThread>('evaluator.worker');
  const end = () => thread.kill('The work was ended.');
  page.on('detached', () => void end());
  onClose(end);

  const runAlone = async (code: string) => {
    const timer = setTimeout(() => thread.kill('The code ran for too long'), LONGEST_MS);
    try {
      return await thread.call('run', code);
    } finally {
      clearTimeout(timer);
    }
  };
  let last: Promise<unknown> = Promise.resolve();
  return {
    run(code) {
      const value = last.then(() => runAlone(code));
      last = value.catch(() => {});
      return value;
    },
  };
}
