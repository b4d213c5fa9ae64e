import type { DeviceContext } from '../context.ts';
import { EngineProcess, type RunningCall } from './EngineProcess.ts';
import { OpenChats } from './OpenChats.ts';
import type { CallName, Devices, EngineCalls, Report } from './protocol.ts';

/** An idle process is kept for this time, so that the next chat starts faster. */
const IDLE_MS = 60_000;

/** Runs language models in a separate process. Starts it when it is needed and ends it when it is idle. */
export class Engine {
  /** The hardware that is used from the next start on. */
  devices: Devices = '';
  readonly openChats = new OpenChats();
  private process?: EngineProcess;
  private idle?: NodeJS.Timeout;

  constructor(private readonly context: DeviceContext) {}

  call<Name extends CallName>(
    name: Name,
    input: EngineCalls[Name]['input'],
    onReport: (report: Report) => void = () => {},
  ): RunningCall<EngineCalls[Name]['output']> {
    clearTimeout(this.idle);
    const process = this.running();
    const call = process.call(name, input, onReport);
    const rest = () => {
      if (process !== this.process || !process.isIdle) return;
      clearTimeout(this.idle);
      this.idle = setTimeout(() => this.end(), IDLE_MS);
    };
    call.answer.then(rest, rest);
    if (name === 'chat') this.openChats.add(call.answer);
    return call;
  }

  /** Ends the process immediately. Resolves when its memory is free. */
  async end(): Promise<void> {
    clearTimeout(this.idle);
    const ending = this.process;
    this.process = undefined;
    await ending?.end();
  }

  private running(): EngineProcess {
    if (this.process) return this.process;
    const process = new EngineProcess(this.context);
    this.process = process;
    process.gone.then(() => {
      if (this.process === process) this.process = undefined;
    });
    return process;
  }
}
