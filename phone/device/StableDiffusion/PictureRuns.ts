/*
 * Queues runs so that one painter process works at a time, and stops them by name. A run is
 * registered before it queues, so a stop reaches it while waiting or working. Its caller is then
 * answered at once, while the queue moves on only after the process has been ended.
 */
import { inTurn } from '../../ports/inTurn.ts';
import { requireOnnxRuntime } from '../shared/onnxRuntime.ts';
import { WorkerProcess } from '../shared/WorkerProcess.ts';
import type { PainterProcess } from './painter.child.ts';

const DIED = 'The image engine has stopped. There may be too little memory for this picture.';

interface Run {
  name: string;
  stop: AbortController;
}

/** Creates pictures one after the other. Each has its own process, so that all memory is freed. */
export class PictureRuns {
  private readonly runs = new Set<Run>();

  constructor(private readonly processes: Set<number>) {}

  /** Rejects immediately when it is stopped, even while it is waiting. */
  async do<Name extends keyof PainterProcess>(
    name: string,
    operation: Name,
    onReport: (report: never) => void,
    /** Called when the run starts. */
    findOrder: () => Promise<Parameters<PainterProcess[Name]>[0]>,
  ): Promise<void> {
    requireOnnxRuntime();
    const run: Run = { name, stop: new AbortController() };
    const { signal } = run.stop;
    this.runs.add(run);
    const stopped = new Promise<never>((_, reject) => {
      signal.addEventListener('abort', () => reject(new Error('The picture was stopped.')));
    });
    // Only one at a time, because each needs a lot of memory.
    const work = inTurn(this, async () => {
      // A run that was stopped while waiting still gets its turn, but starts nothing.
      if (!signal.aborted) await this.work(operation, await findOrder(), onReport, signal);
    });
    try {
      // The race also handles the promise that loses, so a later failure of `work` doesn't become
      // an unhandled rejection.
      await Promise.race([work, stopped]);
    } finally {
      this.runs.delete(run);
    }
  }

  stop(name: string): void {
    for (const run of this.runs) if (run.name === name) run.stop.abort();
  }

  async stopAll(): Promise<void> {
    for (const run of this.runs) run.stop.abort();
    // Stopped runs reject before their processes are gone. This empty job queues behind them, so
    // waiting for it means waiting for their cleanup.
    await inTurn(this, () => {});
  }

  private async work<Name extends keyof PainterProcess>(
    operation: Name,
    order: Parameters<PainterProcess[Name]>[0],
    onReport: (report: never) => void,
    signal: AbortSignal,
  ): Promise<void> {
    // The stop may have come while `findOrder` was working. A listener added to an already aborted
    // signal would never be called.
    signal.throwIfAborted();
    let hasDied = false;
    const died = () => {
      hasDied = true;
    };
    const painter = new WorkerProcess<PainterProcess>('painter.child', this.processes, died, (report) =>
      onReport(report as never),
    );
    const end = () => void painter.end();
    signal.addEventListener('abort', end);
    try {
      await painter.call(operation, ...([order] as unknown as Parameters<PainterProcess[Name]>));
    } catch (error) {
      throw hasDied ? new Error(DIED) : error;
    } finally {
      // Awaited after success as well, so that the next run doesn't start beside this process.
      await painter.end();
    }
  }
}
