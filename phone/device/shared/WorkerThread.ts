import type { Worker } from 'node:worker_threads';
import { startThread } from './program.ts';
import type { Operations, ThreadAnswer, ThreadMessage } from './serveThread.ts';

interface Waiting {
  resolve(result: never): void;
  reject(error: Error): void;
}

/** One of the device's own programs in a thread beside it: what computes for long holds nobody up. */
export class WorkerThread<Served extends Operations> {
  private worker: Worker | undefined;
  /** Still busy with their last work. */
  private readonly ending = new Set<Worker>();
  private readonly waiting = new Map<number, Waiting>();
  private lastId = 0;

  /** `program`: "onnx.worker" for instance. It starts with the first call. */
  constructor(private readonly program: string) {}

  get isRunning(): boolean {
    return this.worker !== undefined;
  }

  call<Name extends keyof Served & string>(
    operation: Name,
    ...args: Parameters<Served[Name]>
  ): Promise<Awaited<ReturnType<Served[Name]>>> {
    return new Promise((resolve, reject) => {
      const id = ++this.lastId;
      this.waiting.set(id, { resolve, reject });
      this.worker ??= this.start();
      this.worker.postMessage({ id, operation, args } satisfies ThreadMessage);
    });
  }

  /**
   * Frees its memory. Calls that wait fail; the next one starts it again. The thread ends by itself after what it has
   * begun: a library's own code that is broken off takes the whole process with it.
   */
  async end(): Promise<void> {
    const { worker } = this;
    if (worker) {
      this.worker = undefined;
      this.failAll(new Error('The work was ended.'));
      this.ending.add(worker);
      worker.postMessage('end' satisfies ThreadMessage);
    }
    await Promise.all([...this.ending].map((one) => new Promise((resolve) => one.once('exit', resolve))));
  }

  /** At once, in the middle of its work: only for programs without a library of native code. */
  async kill(reason: string): Promise<void> {
    const { worker } = this;
    this.worker = undefined;
    this.failAll(new Error(reason));
    await worker?.terminate();
  }

  private start(): Worker {
    const worker = startThread(this.program);
    worker.on('message', ({ id, result, error }: ThreadAnswer) => {
      const call = this.waiting.get(id);
      this.waiting.delete(id);
      if (error === undefined) call?.resolve(result as never);
      else call?.reject(new Error(error));
    });
    worker.on('error', (error) => this.lose(worker, error));
    worker.on('exit', () => this.lose(worker, new Error('The work has stopped unexpectedly.')));
    return worker;
  }

  private lose(worker: Worker, error: Error): void {
    this.ending.delete(worker);
    if (this.worker !== worker) return;
    this.worker = undefined;
    this.failAll(error);
  }

  private failAll(error: Error): void {
    const calls = [...this.waiting.values()];
    this.waiting.clear();
    for (const call of calls) call.reject(error);
  }
}
