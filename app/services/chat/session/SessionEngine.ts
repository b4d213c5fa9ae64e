import type { SamplerPreset } from '../../../models/User.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { messageOf } from '../../utils/errors.ts';
import type { ChatService } from '../ChatService.ts';
import { getSamplerSettings } from '../replies/samplerSettings.ts';
import { startREPL } from '../replies/startREPL.ts';
import type { ChatMessage } from './ChatSessionState.ts';
import { describeChat } from './chatInfo.ts';
import { disposeHelpers } from './disposeHelpers.ts';
import { alertEngineError, alertStartFailure } from './engineFailures.ts';
import { LoadCountdown } from './LoadCountdown.ts';
import type { MessageSaver } from './MessageSaver.ts';
import type { SessionCore } from './SessionCore.ts';
import { buildSystemPrompt } from './systemPrompt.ts';

/** So long a loop that is alive may take to report the end of a reply after a failure, or after it was stopped. */
const END_AFTER_FAILURE_MS = 1000;
const END_AFTER_STOP_MS = 5000;
/** In the failure of a chat loop that ended by itself, such as while the phone was away. */
const LOOP_GONE = 'language model has stopped';

/** What an engine tells the session. */
export interface EngineListener {
  onLoaded(): void;
  onPiece(piece: string): void;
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

/** The engine of the chat. Where it has gone, the next request starts it again. */
export class SessionEngine {
  readonly countdown: LoadCountdown;
  /** The newest reply as the engine knows it. */
  lastReply: string | null = null;
  private run: Run | undefined;

  constructor(
    private readonly core: SessionCore,
    private readonly saver: MessageSaver,
    private readonly listener: EngineListener,
  ) {
    this.countdown = new LoadCountdown(core);
  }

  /** Never fails: the user is told. */
  async startRepl(): Promise<void> {
    try {
      await this.launch();
    } catch (error) {
      if (error instanceof Cancelled) return;
      this.countdown.stop();
      this.core.set({ engineError: messageOf(error) });
      alertStartFailure(this.core, error);
    }
  }

  /** `unanswered` is stored already, and part of what is asked now. */
  async ask(request: (service: ChatService) => Promise<void>, unanswered?: ChatMessage): Promise<void> {
    try {
      await this.request(request, this.run?.started ?? this.launch(unanswered));
    } catch (error) {
      if (!messageOf(error).includes(LOOP_GONE) || this.core.isClosed) throw error;
      await this.request(request, this.launch(unanswered));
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
    this.run = undefined;
    if (!run) return;
    clearTimeout(run.patience);
    run.service?.stopGenerating().catch(() => {});
    run.service?.dispose();
  }

  private async request(
    request: (service: ChatService) => Promise<void>,
    started: Promise<ChatService>,
  ): Promise<void> {
    const service = await started;
    const { run } = this;
    if (!run) throw new Cancelled();
    run.isReplying = true;
    try {
      await request(service);
    } catch (error) {
      run.isReplying = false;
      throw error;
    }
  }

  private async launch(unanswered?: ChatMessage): Promise<ChatService> {
    if (this.core.isClosed) throw new Cancelled();
    this.unloadChat();
    const run: Run = { isReadyEarly: false, isLoaded: false, isReplying: false, started: undefined as never };
    this.run = run;
    run.started = this.start(run, unanswered);
    run.started.catch(() => {
      if (this.run === run) this.run = undefined;
    });
    return run.started;
  }

  private async start(run: Run, unanswered?: ChatMessage): Promise<ChatService> {
    const { core } = this;
    const { sessionId, promptCacheId, character, greeting } = core.params;
    const settings = core.state.inferenceSettings;
    this.countdown.start();
    await this.saver.flush();
    const database = await core.database();
    const stored = await database.findChatHistoryBySessionId(sessionId);
    const history = stored.filter(({ id }) => id !== unanswered?.id);
    const systemPrompt = await buildSystemPrompt(core, history);
    const isDropped = core.rules.mayDropSystemPrompt && settings.promptSettings.disable_system_prompt;
    const samplerPreset = await this.findSampler(settings.samplerPresetId);
    this.throwIfLeft(run);
    const service = await startREPL({
      sessionId,
      promptCacheId,
      systemPrompt: isDropped ? '' : systemPrompt,
      inferenceSettings: settings,
      history: history.map(({ characterId, message }) => ({ fromUser: characterId === 'user', message })),
      character,
      greeting,
      samplerPreset,
      onReady: () => this.hearReady(run),
    });
    if (this.run !== run) service.dispose();
    this.throwIfLeft(run);
    const newest = history.at(-1);
    this.lastReply = newest && newest.characterId !== 'user' ? newest.message : null;
    this.listen(run, service);
    core.set({ chatInfo: describeChat(core, settings, systemPrompt), engineError: null });
    return service;
  }

  private listen(run: Run, service: ChatService): void {
    const { core, listener } = this;
    const whileCurrent =
      <Arguments extends unknown[]>(act: (...values: Arguments) => void) =>
      (...values: Arguments) => {
        if (this.run === run) act(...values);
      };
    run.service = service;
    service.onMessage(whileCurrent((_fullText, piece) => listener.onPiece(piece)));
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
      this.listener.onReplyEnd();
    } else {
      run.isLoaded = true;
      this.listener.onLoaded();
    }
  }

  private hearError(run: Run, report: string): void {
    alertEngineError(this.core, report);
    if (run.isLoaded) {
      this.awaitEnd(run, END_AFTER_FAILURE_MS);
      return;
    }
    this.countdown.stop();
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
    this.listener.onLost();
  }

  private async findSampler(id: string | null): Promise<SamplerPreset> {
    const presets =
      id && this.core.rules.usesSamplerPresets
        ? await UserSettingsService.getSetting(UserSettingKey.SAMPLER_PRESETS)
        : [];
    return presets.find((preset) => preset.id === id) ?? getSamplerSettings();
  }

  private throwIfLeft(run: Run): void {
    if (this.run === run) return;
    if (this.core.isClosed) disposeHelpers(this.core);
    throw new Cancelled();
  }
}

/** The chat has closed, or gone on with another engine. */
class Cancelled extends Error {
  override message = 'The chat has gone on without this engine.';
}
