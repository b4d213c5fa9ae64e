import type { ChildProcess } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import type { DeviceContext } from '../context.ts';
import { startProgram } from '../shared/program.ts';
import type { CallName, Command, EngineCalls, FromEngine, Report, ToEngine } from './protocol.ts';

export interface RunningCall<Output> {
  /** Fails with `EngineStopped` when the process dies. */
  answer: Promise<Output>;
  tell(command: Command): void;
}

interface Waiting {
  onReport(report: Report): void;
  resolve(result: never): void;
  reject(error: Error): void;
}

export class EngineStopped extends Error {
  constructor(readonly isOutOfMemory: boolean) {
    super(isOutOfMemory ? 'The language model ran out of memory.' : 'The language model has stopped unexpectedly.');
  }
}

/** One process in which language models run, for as long as it lives. */
export class EngineProcess {
  /** Done when its memory is free. */
  readonly gone: Promise<void>;
  private readonly child: ChildProcess;
  private readonly waiting = new Map<number, Waiting>();
  /** Itself and those that it started. */
  private readonly processes = new Set<number>();
  private lastId = 0;

  constructor(private readonly context: DeviceContext) {
    this.child = startProgram('llama.child');
    const kills = memoryKills();
    // Each event gets a turn of its own, so that whoever awaits one is ready for the next.
    this.child.on('message', (message: FromEngine) => setImmediate(() => this.receive(message)));
    this.gone = new Promise((resolve) => {
      this.child.once('exit', resolve);
      this.child.once('error', () => resolve());
    });
    if (this.child.pid) this.noteProcess(this.child.pid, true);
    this.gone.then(async () => {
      for (const id of this.processes) context.modelProcesses.delete(id);
      const error = new EngineStopped((await memoryKills()) > (await kills));
      // What it said last still comes first.
      setImmediate(() => this.failAll(error));
    });
  }

  get isIdle(): boolean {
    return this.waiting.size === 0;
  }

  call<Name extends CallName>(
    call: Name,
    input: EngineCalls[Name]['input'],
    onReport: (report: Report) => void,
  ): RunningCall<EngineCalls[Name]['output']> {
    const id = ++this.lastId;
    const answer = new Promise<EngineCalls[Name]['output']>((resolve, reject) => {
      this.waiting.set(id, { onReport, resolve, reject });
    });
    this.send({ id, call, input } as ToEngine);
    return { answer, tell: (command) => this.send({ id, command }) };
  }

  end(): Promise<void> {
    this.child.kill('SIGKILL');
    return this.gone;
  }

  private send(message: ToEngine): void {
    // A process that is just dying takes nothing more. Its end fails the calls.
    if (this.child.connected) this.child.send(message, () => {});
  }

  private receive(message: FromEngine): void {
    if ('process' in message) this.noteProcess(message.process, message.runs);
    else if ('report' in message) this.waiting.get(message.id)?.onReport(message.report);
    else {
      const call = this.waiting.get(message.id);
      this.waiting.delete(message.id);
      if ('error' in message) call?.reject(new Error(message.error));
      else call?.resolve(message.result as never);
    }
  }

  private noteProcess(id: number, runs: boolean): void {
    for (const list of [this.processes, this.context.modelProcesses]) {
      if (runs) list.add(id);
      else list.delete(id);
    }
  }

  private failAll(error: Error): void {
    for (const call of this.waiting.values()) call.reject(error);
    this.waiting.clear();
  }
}

/** How often this system has ended a process for want of memory. Only Linux tells. */
async function memoryKills(): Promise<number> {
  const counters = await readFile('/proc/vmstat', 'utf8').catch(() => '');
  return Number(/^oom_kill (\d+)$/m.exec(counters)?.[1] ?? 0);
}
