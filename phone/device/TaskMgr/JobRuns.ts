import { inTurn } from '../../ports/inTurn.ts';

interface JobRun {
  /** Number of callers that wait for it. It stops when all of them have aborted. */
  askers: number;
  stopping: AbortController;
  ended: Promise<void>;
}

/** Runs jobs one at a time, in order. A second call for the same job waits for the first. */
export class JobRuns {
  private readonly open = new Map<string, JobRun>();

  /** Resolves when the job has ended. Any of the signals aborts it for this caller. */
  async run(name: string, work: (signal: AbortSignal) => Promise<void>, signals: AbortSignal[]): Promise<void> {
    if (signals.some(({ aborted }) => aborted)) return;
    const run = this.open.get(name) ?? this.begin(name, work);
    run.askers++;
    const stopListening = () => {
      for (const signal of signals) signal.removeEventListener('abort', leave);
    };
    const leave = () => {
      stopListening();
      run.askers--;
      if (run.askers > 0) return;
      // A later call starts the job again.
      this.forget(name, run);
      run.stopping.abort();
    };
    for (const signal of signals) signal.addEventListener('abort', leave);
    await run.ended.finally(stopListening);
  }

  private begin(name: string, work: (signal: AbortSignal) => Promise<void>): JobRun {
    const stopping = new AbortController();
    const ended = inTurn(this, async () => {
      if (!stopping.signal.aborted) await work(stopping.signal);
    });
    const run = { askers: 0, stopping, ended };
    this.open.set(name, run);
    const forget = () => this.forget(name, run);
    ended.then(forget, forget);
    return run;
  }

  private forget(name: string, run: JobRun): void {
    if (this.open.get(name) === run) this.open.delete(name);
  }
}
