import type { ChildProcess } from 'node:child_process';
import { type Answer, type Operations, PendingCalls } from '../../ports/PendingCalls.ts';
import { startProgram, WORK_ENDED } from './program.ts';
import type { ProcessReport } from './serveProcess.ts';

/**
 * Like `WorkerThread`, but a process: it can be killed at any time, frees all its memory, and a crash affects nothing else.
 */
export class WorkerProcess<Served extends Operations> {
  private child: ChildProcess | undefined;
  private readonly calls = new PendingCalls();

  /** `program`: such as "ctranslate2.child". It starts with the first call. `running` lists its process id. */
  constructor(
    private readonly program: string,
    private readonly running: Set<number>,
    /** Called when the process has ended, and its loaded models with it. */
    private readonly ended = () => {},
    /** Called for reports during a call. */
    private readonly onReport: (report: unknown) => void = () => {},
  ) {}

  get isRunning(): boolean {
    return this.child !== undefined;
  }

  get isIdle(): boolean {
    return this.calls.isEmpty;
  }

  call<Name extends keyof Served & string>(
    operation: Name,
    ...args: Parameters<Served[Name]>
  ): Promise<Awaited<ReturnType<Served[Name]>>> {
    return this.calls.add((id) => {
      this.child ??= this.start();
      // Ignores errors: if the process has ended, its exit fails the call.
      this.child.send({ id, operation, args }, () => {});
    });
  }

  /** Pending calls fail. The next call starts it again. */
  async end(): Promise<void> {
    const { child } = this;
    if (!child) return;
    const gone = new Promise((resolve) => child.once('exit', resolve));
    this.lose(child, WORK_ENDED);
    child.kill('SIGKILL');
    await gone;
  }

  private start(): ChildProcess {
    const child = startProgram(this.program, { serialization: 'advanced' });
    const { pid } = child;
    if (pid) this.running.add(pid);
    child.on('message', (message: Answer | ProcessReport) => {
      if ('report' in message) this.onReport(message.report);
      else this.calls.settle(message);
    });
    child.on('error', (error) => this.lose(child, error.message));
    child.on('exit', () => {
      if (pid) this.running.delete(pid);
      this.lose(child, 'The work has stopped unexpectedly.');
    });
    return child;
  }

  private lose(child: ChildProcess, reason: string): void {
    if (this.child !== child) return;
    this.child = undefined;
    this.ended();
    this.calls.failAll(new Error(reason));
  }
}
