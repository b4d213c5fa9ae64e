import { inTurn } from '../../ports/inTurn.ts';
import type { ReplOptions } from '../../ports/LlamaCpp.ts';
import type { DeviceContext } from '../context.ts';
import type { Engine } from './Engine.ts';
import { EngineStopped } from './EngineProcess.ts';
import {
  type ChatOptions,
  type Command,
  type EventReport,
  MODEL_FAILED,
  OUT_OF_MEMORY,
  type Report,
} from './protocol.ts';
import { deleteIfOutdated } from './stateFile.ts';

interface ChatRun {
  name: string;
  /** A notice tells when it works. */
  isBackground: boolean;
  isClosed: boolean;
  /** Sends nothing if the start has failed. */
  tellEngine: Promise<(command: Command) => void>;
  ended: Promise<void>;
  /** Called with the share that fits, for each text that must fit and wasn't read yet. */
  awaited: ((share: number) => void)[];
}

export interface ChatRunsEvents {
  report(run: string, ...report: EventReport): void;
  /** Called with true when a background chat starts to load or answer, and with false when it is ready. */
  backgroundWork(isWorking: boolean): void;
}

/** The open chat loops, by the names that the app gave them. */
export class ChatRuns {
  private readonly open = new Map<string, ChatRun>();
  /** Runs that are closed but may still be writing their session file. */
  private readonly ending = new Set<Promise<void>>();
  /** Session files of runs that have ended. An open page may still go on with them. */
  private readonly left = new Set<string>();
  private latest?: ChatRun;

  constructor(
    private readonly engine: Engine,
    private readonly context: Pick<DeviceContext, 'appPaths' | 'page'>,
    private readonly events: ChatRunsEvents,
  ) {}

  start(options: ReplOptions, name: string, isBackground: boolean): void {
    this.close(this.open.get(name));
    let isLoaded = false;
    const onReport = (report: Report) => {
      if (run.isClosed) return;
      if (report[0] === 'TAKEN') return run.awaited.shift()?.(report[1]);
      isLoaded ||= report[0] === 'REPL_READY';
      this.events.report(name, ...report);
      if (isBackground && report[0] === 'REPL_READY') this.events.backgroundWork(false);
    };
    const launched = this.engineOptions(options).then((input) => this.engine.call('chat', input, onReport));
    const fail = (error: unknown) => {
      onReport(['REPL_ERROR', failureText(error, isLoaded)]);
      this.close(run);
    };
    const run: ChatRun = {
      name,
      isBackground,
      isClosed: false,
      tellEngine: launched.then(
        ({ tell }) => tell,
        () => () => {},
      ),
      ended: launched
        .then(({ answer }) => answer)
        .catch(fail)
        .then(() => this.leave(options))
        .catch(console.error),
      awaited: [],
    };
    this.open.set(name, run);
    this.latest = run;
    this.ending.add(run.ended);
    run.ended.then(() => this.ending.delete(run.ended));
    if (isBackground) this.events.backgroundWork(true);
  }

  /** The run with this name, or the latest run if there is no name. Undefined when it has ended. */
  find(name: string | undefined): ChatRun | undefined {
    const run = name === undefined ? this.latest : this.open.get(name);
    return run?.isClosed ? undefined : run;
  }

  /**
   * Resolves when the engine has the command, and has read a text that must fit into the context. Fails if it doesn't
   * fit. Commands are sent in the order of the calls.
   */
  async tell(run: ChatRun, command: Command | Promise<Command>): Promise<void> {
    let taken: Promise<number> | undefined;
    const told = inTurn(run, async () => {
      const tellEngine = await run.tellEngine;
      const ready = await command;
      const isAnswered = ready.kind === 'input' && ready.mode !== 'REPLACE';
      if (run.isBackground && isAnswered) this.events.backgroundWork(true);
      if (ready.kind === 'input' && ready.mustFit && !run.isClosed) {
        taken = new Promise((resolve) => run.awaited.push(resolve));
      }
      tellEngine(ready);
    });
    // Throws at once if the command can't be created.
    await Promise.all([command, told]);
    const share = (await taken) ?? 1;
    if (share >= 1) return;
    if (run.isBackground) this.events.backgroundWork(false);
    throw new Error(`Only ${(share * 100).toFixed(2)} % of the text fit into the context.`);
  }

  close(run: ChatRun | undefined): void {
    if (!run || run.isClosed) return;
    run.isClosed = true;
    // Nobody waits for a text that nobody will read.
    for (const settle of run.awaited.splice(0)) settle(1);
    this.open.delete(run.name);
    if (run.isBackground) this.events.backgroundWork(false);
    void this.tell(run, { kind: 'close' });
  }

  closeAll(): void {
    for (const run of [...this.open.values()]) this.close(run);
  }

  closeBackground(): void {
    for (const run of [...this.open.values()]) if (run.isBackground) this.close(run);
  }

  async allEnded(): Promise<void> {
    await Promise.all(this.ending);
  }

  /** For when the page is gone: messages may have been changed or deleted, and the chat hasn't gone on without them. */
  async forgetOutdated(): Promise<void> {
    const files = [...this.left];
    this.left.clear();
    for (const file of files) await deleteIfOutdated(await this.context.appPaths.real(file));
  }

  private async leave({ sessionFile }: ReplOptions): Promise<void> {
    if (sessionFile) this.left.add(sessionFile);
    if (!this.context.page.attached) await this.forgetOutdated();
  }

  private async engineOptions({ unused, npuDevices, ...options }: ReplOptions): Promise<ChatOptions> {
    const { appPaths } = this.context;
    const real = (path: string) => (path ? appPaths.real(path) : '');
    return {
      ...options,
      model: await appPaths.realSource(options.model).catch((error) => {
        throw new Error(`${MODEL_FAILED}: ${error.message}`);
      }),
      visionModel: options.visionModel && (await appPaths.realSource(options.visionModel)),
      logFile: await real(options.logFile),
      sessionFile: await real(options.sessionFile),
      promptCacheFile: await real(options.promptCacheFile),
      devices: this.engine.devices,
      workFolder: appPaths.workFolder,
    };
  }
}

/** The engine has crashed while it loaded a model. */
const BROKEN_OFF =
  'the engine can\'t read this file, or too little memory is free for it. A smaller "Context Length" needs less';

function failureText(error: unknown, isLoaded: boolean): string {
  if (error instanceof EngineStopped && error.isOutOfMemory) return OUT_OF_MEMORY;
  if (error instanceof EngineStopped && !isLoaded) return `${MODEL_FAILED}: ${BROKEN_OFF}`;
  if (error instanceof EngineStopped) return `${error.message} Open the chat again to go on.`;
  return error instanceof Error ? error.message : String(error);
}
