import { messageOf } from '../../utils/errors.ts';
import type { ChatService } from '../ChatService.ts';
import { type ChatStart, startREPL } from '../replies/startREPL.ts';
import type { ChatCore } from './ChatCore.ts';
import type { ChatMessage } from './ChatState.ts';
import { alertEngineError, alertStartFailure } from './engineFailures.ts';
import { LoadCountdown } from './LoadCountdown.ts';

/** So long a loop that is alive may take to report the end of a reply after a failure, or after it was stopped. */
const END_AFTER_FAILURE_MS = 1000;
const END_AFTER_STOP_MS = 5000;
/** In the failure of a chat loop that ended by itself, such as while the phone was away. */
const LOOP_GONE = 'language model has stopped';

/** The chat that an engine works for. */
export interface EngineUser {
  /** What the engine starts from. `unanswered` is stored, but part of what is asked next: no history yet. */
  prepareStart(unanswered: readonly ChatMessage[]): Promise<Omit<ChatStart, 'onReady'>>;
  /** After every start. */
  onLoaded(): void;
  onPiece(piece: string, fullText: string): void;
  onReplyEnd(): void;
  /** The engine is gone, and with it the rest of the reply. */
  onLost(): void;
}

/** One start of an engine, until the next one or the end of the chat. */
interface Run {
  started: Promise<ChatService>;
  service?: ChatService;
  /** A cloud engine is ready before its start completes. */
  isReadyEarly: boolean;
  isLoaded: boolean;
  /** A reply is asked for, and its end not reported yet. */
  isReplying: boolean;
  /** Runs out when no end of the reply comes. */
  patience?: ReturnType<typeof setTimeout>;
}

/** The engine of a chat. Where it has gone, the next request starts it again. */
export class ChatEngine {
  private readonly countdown: LoadCountdown;
  private run: Run | undefined;
  /** Settled once the engine may have its memory back. */
  private room: Promise<unknown> | undefined;

  /** `promptLength`: by how fine a measure the load progress tells the time left. */
  constructor(
    private readonly core: ChatCore,
    private readonly user: EngineUser,
    promptLength = 100,
  ) {
    this.countdown = new LoadCountdown(core, promptLength);
  }

  /** Never fails: the user is told. */
  async startRepl(): Promise<void> {
    try {
      await this.launch([]);
    } catch (error) {
      if (error instanceof Cancelled) return;
      this.core.set({ engineError: messageOf(error) });
      alertStartFailure(this.core, error);
    }
  }

  /** Where it has gone, unless a turn has begun: that one starts it. */
  async startAgain(): Promise<void> {
    if (!this.run && this.core.state.phase === "user's turn") await this.startRepl();
  }

  /** Something else takes the engine's memory. What is asked of the engine meanwhile waits. */
  async makeRoom<Result>(work: () => Promise<Result>): Promise<Result> {
    this.unloadChat();
    const working = work();
    this.room = working.catch(() => {});
    return working;
  }

  /** False when the user stopped it before the engine could be asked. */
  async ask(
    request: (service: ChatService) => Promise<void>,
    unanswered: readonly ChatMessage[] = [],
  ): Promise<boolean> {
    if (this.core.state.phase === 'stopping') return false;
    try {
      return await this.request(request, this.run?.started ?? this.launch(unanswered));
    } catch (error) {
      if (!messageOf(error).includes(LOOP_GONE) || this.core.isClosed) throw error;
      return this.request(request, this.launch(unanswered));
    }
  }

  /** An engine that can't stop goes on. */
  async stopGenerating(): Promise<void> {
    const { run } = this;
    if (!run?.service || !run.isReplying) return;
    try {
      await run.service.stopGenerating();
      this.awaitEnd(run, END_AFTER_STOP_MS);
    } catch (error) {
      console.log('The engine does not stop:', messageOf(error));
    }
  }

  unloadChat(): void {
    const { run } = this;
    this.countdown.stop();
    this.run = undefined;
    if (!run) return;
    clearTimeout(run.patience);
    run.service?.stopGenerating().catch(() => {});
    run.service?.dispose();
  }

  private async request(
    request: (service: ChatService) => Promise<void>,
    started: Promise<ChatService>,
  ): Promise<boolean> {
    const service = await started;
    const { core, run } = this;
    if (!run) throw new Cancelled();
    if (core.state.phase === 'stopping') return false;
    core.move('engine asked');
    run.isReplying = true;
    try {
      await request(service);
    } catch (error) {
      run.isReplying = false;
      throw error;
    }
    return true;
  }

  private async launch(unanswered: readonly ChatMessage[]): Promise<ChatService> {
    if (this.core.isClosed) throw new Cancelled();
    this.unloadChat();
    const run: Run = { isReadyEarly: false, isLoaded: false, isReplying: false, started: undefined as never };
    this.run = run;
    this.countdown.start();
    run.started = this.start(run, unanswered);
    run.started.catch(() => {
      if (this.run === run) this.unloadChat();
    });
    return run.started;
  }

  private async start(run: Run, unanswered: readonly ChatMessage[]): Promise<ChatService> {
    await this.room;
    if (this.run !== run) throw new Cancelled();
    const start = await this.user.prepareStart(unanswered);
    if (this.run !== run) throw new Cancelled();
    const service = await startREPL({ ...start, onReady: () => this.hearReady(run) });
    if (this.run !== run) {
      service.dispose();
      throw new Cancelled();
    }
    this.core.set({ engineError: null });
    this.listen(run, service);
    return service;
  }

  private listen(run: Run, service: ChatService): void {
    const { core, user } = this;
    const whileCurrent =
      <Arguments extends unknown[]>(act: (...values: Arguments) => void) =>
      (...values: Arguments) => {
        if (this.run === run) act(...values);
      };
    run.service = service;
    service.onMessage(whileCurrent((fullText, piece) => user.onPiece(piece, fullText)));
    service.onProgress(whileCurrent((fraction) => this.countdown.report(fraction)));
    service.onStats(
      whileCurrent((stats) => {
        const { performance } = core.state;
        if (performance) core.set({ performance: { ...performance, ...stats } });
      }),
    );
    service.onError(whileCurrent((report) => this.hearError(run, report)));
    if (run.isReadyEarly) this.hearReady(run);
  }

  private hearReady(run: Run): void {
    if (this.run !== run) return;
    clearTimeout(run.patience);
    if (!run.service) run.isReadyEarly = true;
    else if (run.isLoaded) {
      run.isReplying = false;
      this.core.move('reply ended');
      this.user.onReplyEnd();
    } else {
      run.isLoaded = true;
      this.countdown.stop();
      this.core.move('engine ready');
      this.user.onLoaded();
    }
  }

  private hearError(run: Run, report: string): void {
    alertEngineError(this.core, report);
    if (run.isLoaded) {
      this.awaitEnd(run, END_AFTER_FAILURE_MS);
      return;
    }
    this.core.set({ engineError: report });
    this.lose();
  }

  private awaitEnd(run: Run, ms: number): void {
    clearTimeout(run.patience);
    run.patience = setTimeout(() => {
      if (this.run === run && run.isReplying) this.lose();
    }, ms);
  }

  private lose(): void {
    this.unloadChat();
    this.user.onLost();
  }
}

/** The chat has closed, or gone on with another engine. */
class Cancelled extends Error {
  override message = 'The chat has gone on without this engine.';
}
