import type { EngineEvents } from '../../../../phone/ports/engineEvents.ts';
import { EVERY_RUN, type Events } from '../../../../phone/ports/events.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';
import type { ChatService, ChatServiceMessage, MessageListener, ReplStats } from '../ChatService.ts';
import { parseReplStats } from './replStats.ts';
import { StopStringFilter } from './StopStringFilter.ts';

/** What the engines on this device share: the events of their chat loop, and the screen that stays on meanwhile. */
export abstract class NativeChatService implements ChatService {
  /** Names this chat's loop: other chats' events and commands pass it by. */
  readonly run: string = crypto.randomUUID();
  disposed = false;

  protected readonly readyListeners: (() => void)[] = [];
  protected readonly messageListeners: MessageListener[] = [];
  protected readonly inferListeners: ((piece: string) => void)[] = [];
  protected readonly progressListeners: ((fraction: number) => void)[] = [];
  protected readonly statsListeners: ((stats: ReplStats) => void)[] = [];
  protected readonly errorListeners: ((message: string) => void)[] = [];
  private readonly subscriptions: (() => void)[];

  /** `formattedModelSettings` has its placeholders filled. */
  constructor(
    readonly formattedModelSettings: PromptSettings,
    module: Events<EngineEvents>,
  ) {
    const reply = new StopStringFilter(formattedModelSettings.antiprompt, (fullText, piece) => {
      for (const listener of this.messageListeners) listener(fullText, piece);
    });
    const hear = <Name extends keyof EngineEvents>(event: Name, act: (payload: EngineEvents[Name]) => void) =>
      module.on(event, (payload, { run }) => {
        if (run === this.run || run === EVERY_RUN) act(payload);
      });
    this.subscriptions = [
      hear('REPL_MSG', (piece) => reply.add(piece)),
      hear('REPL_READY', () => {
        reply.end();
        for (const listener of this.readyListeners) listener();
      }),
      hear('REPL_PROGRESS', (text) => {
        const fraction = Number.parseFloat(text);
        if (Number.isNaN(fraction)) return;
        for (const listener of this.progressListeners) listener(fraction);
      }),
      hear('REPL_STATS', (text) => {
        const stats = parseReplStats(text);
        for (const listener of this.statsListeners) listener(stats);
      }),
      hear('REPL_ERROR', (message) => {
        for (const listener of this.errorListeners) listener(message);
      }),
      hear('INFER_MSG', (piece) => {
        for (const listener of this.inferListeners) listener(piece);
      }),
    ];
    unawaited(phone.awake.hold(this.run));
  }

  abstract sendMessage(batch: ChatServiceMessage[]): Promise<void>;
  abstract regenLastMessage(): Promise<void>;
  abstract continueLastMessage(prefix: string): Promise<void>;
  abstract stopGenerating(): Promise<void>;
  abstract sendRawMessage(text: string, grammar: string | null): Promise<void>;
  abstract infer(prompt: string, grammar: string | null): Promise<string>;
  /** Tells the loop to end and frees the model. */
  protected abstract endLoop(): Promise<void>[];

  onReady(listener: () => void): void {
    this.readyListeners.push(listener);
  }

  onMessage(listener: MessageListener): void {
    this.messageListeners.push(listener);
  }

  onProgress(listener: (fraction: number) => void): void {
    this.progressListeners.push(listener);
  }

  onStats(listener: (stats: ReplStats) => void): void {
    this.statsListeners.push(listener);
  }

  onError(listener: (message: string) => void): void {
    this.errorListeners.push(listener);
  }

  onInfer(listener: (piece: string) => void): void {
    this.inferListeners.push(listener);
  }

  dispose(): void {
    if (this.disposed) return;
    this.disposed = true;
    for (const unsubscribe of this.subscriptions) unsubscribe();
    for (const step of this.endLoop()) unawaited(step);
    unawaited(phone.awake.release(this.run));
  }
}

function unawaited(step: Promise<void>): void {
  step.catch((error) => console.warn('A chat engine could not be held or released:', error));
}
