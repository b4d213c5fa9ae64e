import type { ChildProcess } from 'node:child_process';
import { startProgram } from './program.ts';
import type { ProcessReport } from './serveProcess.ts';
import type { Operations, ThreadAnswer } from './serveThread.ts';

interface Waiting {
  resolve(result: never): void;
  reject(error: Error): void;
}

/**
 * As a `WorkerThread`, but a process: it can be ended in the middle of its work, leaves no memory behind, and a library
 * that crashes takes nothing else along.
 */
export class WorkerProcess<Served extends Operations> {
  private child: ChildProcess | undefined;
  private readonly waiting = new Map<number, Waiting>();
  private lastId = 0;

  /** `program`: "ctranslate2.child" for instance. It starts with the first call, and is listed while it runs. */
  constructor(
    private readonly program: string,
    private readonly running: Set<number>,
    /** What it had loaded is gone. */
    private readonly ended = () => {},
    /** Hears what it says in the middle of its work. */
    private readonly onReport: (report: unknown) => void = () => {},
  ) {}

  get isRunning(): boolean {
    return this.child !== undefined;
  }

  get isIdle(): boolean {
    return this.waiting.size === 0;
  }

  call<Name extends keyof Served & string>(
    operation: Name,
    ...args: Parameters<Served[Name]>
  ): Promise<Awaited<ReturnType<Served[Name]>>> {
    return new Promise((resolve, reject) => {
      const id = ++this.lastId;
      this.waiting.set(id, { resolve, reject });
      this.child ??= this.start();
      // A process that is just dying takes nothing more. Its end fails the call.
      this.child.send({ id, operation, args }, () => {});
    });
  }

  /** Calls that wait fail; the next one starts it again. */
  async end(): Promise<void> {
    const { child } = this;
    if (!child) return;
    const gone = new Promise((resolve) => child.once('exit', resolve));
    this.lose(child, 'The work was ended.');
    child.kill('SIGKILL');
    await gone;
  }

  private start(): ChildProcess {
    const child = startProgram(this.program, { serialization: 'advanced' });
    const { pid } = child;
    if (pid) this.running.add(pid);
    child.on('message', (message: ThreadAnswer | ProcessReport) => {
      if ('report' in message) return this.onReport(message.report);
      const { id, result, error } = message;
      const call = this.waiting.get(id);
      this.waiting.delete(id);
      if (error === undefined) call?.resolve(result as never);
      else call?.reject(new Error(error));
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
    const calls = [...this.waiting.values()];
    this.waiting.clear();
    for (const call of calls) call.reject(new Error(reason));
  }
}
