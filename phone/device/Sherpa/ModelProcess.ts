/*
 * Puts a loading step in front of the calls to a worker process. One shared promise stands for the
 * load: simultaneous calls wait for the same one, and clearing it makes the next call load again.
 */
import type { Operations } from '../../ports/PendingCalls.ts';
import { WorkerProcess } from '../shared/WorkerProcess.ts';

/** A process that first loads its models. If it has crashed, the next call starts it and loads them again. */
export class ModelProcess<Served extends Operations, Loaded> {
  private readonly process: WorkerProcess<Served>;
  private loading: Promise<Loaded> | undefined;

  constructor(
    program: string,
    running: Set<number>,
    private readonly load: (process: WorkerProcess<Served>) => Promise<Loaded>,
  ) {
    // The callback forgets the finished load, because a new process would hold no models.
    this.process = new WorkerProcess(program, running, () => {
      this.loading = undefined;
    });
  }

  get isRunning(): boolean {
    return this.process.isRunning;
  }

  get isIdle(): boolean {
    return this.process.isIdle;
  }

  ready(): Promise<Loaded> {
    if (this.loading) return this.loading;
    const loading = this.load(this.process);
    this.loading = loading;
    // Callers still receive the error through the returned promise. This branch just clears the
    // failed load, so that a later call can retry.
    loading.catch(() => {
      // A newer load may have taken the place by now and must not be removed.
      if (this.loading === loading) this.loading = undefined;
    });
    return loading;
  }

  async call<Name extends keyof Served & string>(
    operation: Name,
    ...args: Parameters<Served[Name]>
  ): Promise<Awaited<ReturnType<Served[Name]>>> {
    await this.ready();
    return this.process.call(operation, ...args);
  }

  end(): Promise<void> {
    return this.process.end();
  }
}
