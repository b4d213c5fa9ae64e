import type { ChildProcess } from 'node:child_process';
import { PendingCalls } from '../../ports/PendingCalls.ts';
import type { DeviceContext } from '../context.ts';
import { startProgram } from '../shared/program.ts';
import type { CallName, Command, EngineCalls, FromEngine, Report, ToEngine } from './protocol.ts';

export interface RunningCall<Output> {
  /** Rejects with `EngineStopped` when the process dies. */
  answer: Promise<Output>;
  tell(command: Command): void;
}

export class EngineStopped extends Error {
  constructor(readonly isOutOfMemory: boolean) {
    super(isOutOfMemory ? 'The language model ran out of memory.' : 'The language model has stopped unexpectedly.');
  }
}

/** One process that runs language models. */
export class EngineProcess {
  /** Resolves when the process has ended and its memory is free. */
  readonly gone: Promise<void>;
  private readonly child: ChildProcess;
  private readonly calls = new PendingCalls();
  private readonly listeners = new Map<number, (report: Report) => void>();
  /** The ids of the process and of those that it started. */
  private readonly processes = new Set<number>();
  private isEnded = false;

  constructor(private readonly context: DeviceContext) {
    this.child = startProgram('llama.child');
    // One event per turn of the event loop, so that code which awaits an event can listen to the next one.
    this.child.on('message', (message: FromEngine) => setImmediate(() => this.receive(message)));
    let isKilled = false;
    this.gone = new Promise((resolve) => {
      this.child.once('exit', (_code, signal) => {
        isKilled = signal === 'SIGKILL';
        resolve();
      });
      this.child.once('error', () => resolve());
    });
    if (this.child.pid) this.noteProcess(this.child.pid, true);
    this.gone.then(() => {
      for (const id of this.processes) context.modelProcesses.delete(id);
      // When memory is full, the system kills the largest process this way.
      const error = new EngineStopped(isKilled && !this.isEnded);
      // Its last messages are handled first.
      setImmediate(() => this.calls.failAll(error));
    });
  }

  get isIdle(): boolean {
    return this.calls.isEmpty;
  }

  call<Name extends CallName>(
    call: Name,
    input: EngineCalls[Name]['input'],
    onReport: (report: Report) => void,
  ): RunningCall<EngineCalls[Name]['output']> {
    let id = 0;
    const answer = this.calls.add<EngineCalls[Name]['output']>((newId) => {
      id = newId;
      this.listeners.set(id, onReport);
      this.send({ id, call, input } as ToEngine);
    });
    return { answer, tell: (command) => this.send({ id, command }) };
  }

  end(): Promise<void> {
    this.isEnded = true;
    this.child.kill('SIGKILL');
    return this.gone;
  }

  private send(message: ToEngine): void {
    // A process that is ending accepts no messages. Its exit fails the calls.
    if (this.child.connected) this.child.send(message, () => {});
  }

  private receive(message: FromEngine): void {
    if ('process' in message) this.noteProcess(message.process, message.runs);
    else if ('report' in message) this.listeners.get(message.id)?.(message.report);
    else {
      this.listeners.delete(message.id);
      this.calls.settle(message);
    }
  }

  private noteProcess(id: number, runs: boolean): void {
    for (const list of [this.processes, this.context.modelProcesses]) {
      if (runs) list.add(id);
      else list.delete(id);
    }
  }
}
