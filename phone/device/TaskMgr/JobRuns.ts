interface JobRun {
  /** Who waits for it. When the last one calls it off, it stops. */
  askers: number;
  stopping: AbortController;
  ended: Promise<void>;
}

/** Runs jobs one at a time, in the order asked for. Whoever asks for one that is on its way joins it. */
export class JobRuns {
  private readonly open = new Map<string, JobRun>();
  private last: Promise<unknown> = Promise.resolve();

  /** Done when the work is, or has stopped. Any of the signals calls it off for this asker. */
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
      // Who asks from now on begins anew.
      this.forget(name, run);
      run.stopping.abort();
    };
    for (const signal of signals) signal.addEventListener('abort', leave);
    await run.ended.finally(stopListening);
  }

  private begin(name: string, work: (signal: AbortSignal) => Promise<void>): JobRun {
    const stopping = new AbortController();
    const ended = this.last.then(async () => {
      if (!stopping.signal.aborted) await work(stopping.signal);
    });
    const run = { askers: 0, stopping, ended };
    this.open.set(name, run);
    const forget = () => this.forget(name, run);
    this.last = ended.then(forget, forget);
    return run;
  }

  private forget(name: string, run: JobRun): void {
    if (this.open.get(name) === run) this.open.delete(name);
  }
}
