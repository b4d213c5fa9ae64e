import type { EngineEvents } from '../../../../phone/ports/engineEvents.ts';
import { EVERY_RUN, type Events } from '../../../../phone/ports/events.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';
import type { ChatService, ChatServiceMessage } from '../ChatService.ts';
import { keepEnd } from '../context/contextRoom.ts';
import { ChatServiceEvents } from './ChatServiceEvents.ts';
import { parseReplStats } from './replStats.ts';
import { StopStringFilter } from './StopStringFilter.ts';

/** The engines on this device: handles the events of their chat loop, and keeps the device awake. */
export abstract class NativeChatService extends ChatServiceEvents implements ChatService {
  /** Id of this chat's loop. Events and commands of other loops are ignored. */
  readonly run: string = crypto.randomUUID();
  disposed = false;
  /** How many bytes of conversation fit into the context. */
  room = Number.POSITIVE_INFINITY;

  protected readonly reply: StopStringFilter;
  private readonly subscriptions: (() => void)[];
  /** What the model has read and written, as far as it is still in its context. */
  private conversation = '';

  /** `formattedModelSettings` has its placeholders filled. */
  constructor(
    readonly formattedModelSettings: PromptSettings,
    module: Events<EngineEvents>,
  ) {
    super();
    const { events } = this;
    const reply = new StopStringFilter(formattedModelSettings.antiprompt, (...message) =>
      events.emit('message', message),
    );
    this.reply = reply;
    const listen = <Name extends keyof EngineEvents>(event: Name, handle: (payload: EngineEvents[Name]) => void) =>
      module.on(event, (payload, { run }) => {
        if (run === this.run || run === EVERY_RUN) handle(payload);
      });
    this.subscriptions = [
      listen('REPL_MSG', (piece) => {
        this.conversation += piece;
        reply.add(piece);
      }),
      listen('REPL_READY', () => {
        reply.end();
        events.emit('ready', undefined);
      }),
      listen('REPL_PROGRESS', (text) => {
        const fraction = Number.parseFloat(text);
        if (!Number.isNaN(fraction)) events.emit('progress', fraction);
      }),
      listen('REPL_STATS', (text) => events.emit('stats', parseReplStats(text))),
      listen('REPL_ERROR', (message) => events.emit('error', message)),
      listen('INFER_MSG', (piece) => events.emit('infer', piece)),
    ];
    logFailure(phone.awake.hold(this.run));
  }

  abstract sendMessage(batch: ChatServiceMessage[]): Promise<void>;
  abstract regenLastMessage(instruction?: string): Promise<void>;
  abstract continueLastMessage(prefix: string): Promise<void>;
  abstract stopGenerating(): Promise<void>;
  abstract sendRawMessage(text: string, grammar: string | null, lines?: readonly string[]): Promise<void>;
  abstract infer(prompt: string, grammar: string | null): Promise<string>;
  /** Ends the loop and unloads the model. */
  protected abstract endLoop(): Promise<void>[];

  hasInContext(text: string): boolean {
    return this.conversation.includes(text);
  }

  /** Remembers a text that was sent to the model. */
  protected addToConversation(text: string): void {
    this.conversation = keepEnd(this.conversation + text, this.room);
  }

  dispose(): void {
    if (this.disposed) return;
    this.disposed = true;
    for (const unsubscribe of this.subscriptions) unsubscribe();
    for (const step of this.endLoop()) logFailure(step);
    logFailure(phone.awake.release(this.run));
  }
}

function logFailure(step: Promise<void>): void {
  step.catch((error) => console.warn('A chat engine could not be held or released:', error));
}
