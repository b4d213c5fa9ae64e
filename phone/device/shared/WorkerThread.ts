import type { Worker } from 'node:worker_threads';
import { type Answer, type Operations, PendingCalls } from '../../ports/PendingCalls.ts';
import { startThread, WORK_ENDED } from './program.ts';
import type { ThreadMessage } from './serveThread.ts';

/** Runs one of the device's programs in its own thread, so that long computations don't block the device. */
export class WorkerThread<Served extends Operations> {
  private worker: Worker | undefined;
  /** Threads that still finish their last calls. */
  private readonly ending = new Set<Worker>();
  private readonly calls = new PendingCalls();

  /** `program`: "onnx.worker" for instance. It starts with the first call. */
  constructor(private readonly program: string) {}

  get isRunning(): boolean {
    return this.worker !== undefined;
  }

  call<Name extends keyof Served & string>(
    operation: Name,
    ...args: Parameters<Served[Name]>
  ): Promise<Awaited<ReturnType<Served[Name]>>> {
    return this.calls.add((id) => {
      this.worker ??= this.start();
      this.worker.postMessage({ id, operation, args } satisfies ThreadMessage);
    });
  }

  /**
   * Frees its memory. Pending calls fail, and the next call starts it again. The thread first finishes its running work,
   * because terminating native code would crash the whole process.
   */
  async end(): Promise<void> {
    const { worker } = this;
    if (worker) {
      this.worker = undefined;
      this.calls.failAll(new Error(WORK_ENDED));
      this.ending.add(worker);
      worker.postMessage('end' satisfies ThreadMessage);
    }
    await Promise.all([...this.ending].map((one) => new Promise((resolve) => one.once('exit', resolve))));
  }

  /** Ends it immediately. Only for programs without native code. */
  async kill(reason: string): Promise<void> {
    const { worker } = this;
    this.worker = undefined;
    this.calls.failAll(new Error(reason));
    await worker?.terminate();
  }

  private start(): Worker {
    const worker = startThread(this.program);
    worker.on('message', (answer: Answer) => this.calls.settle(answer));
    worker.on('error', (error) => this.lose(worker, error));
    worker.on('exit', () => this.lose(worker, new Error('The work has stopped unexpectedly.')));
    return worker;
  }

  private lose(worker: Worker, error: Error): void {
    this.ending.delete(worker);
    if (this.worker !== worker) return;
    this.worker = undefined;
    this.calls.failAll(error);
  }
}
