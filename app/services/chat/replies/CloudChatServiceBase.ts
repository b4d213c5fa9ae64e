import { t } from '../../../i18n/translation.ts';
import { messageOf } from '../../utils/errors.ts';
import { withoutThoughts } from '../../utils/text.ts';
import { areObjectsEqual } from '../../utils/values.ts';
import type { ChatService, ChatServiceMessage, MessageListener } from '../ChatService.ts';
import { ChatServiceEvents } from './ChatServiceEvents.ts';
import { appendTurns, type CloudMessage, imagesOf, mergeTurns, replyTurn, textOf } from './cloudMessages.ts';
import { shareThatFits, withoutOldestTurns } from './contextLimit.ts';
import { SERVER_RESTRICTIONS, type ServerRestriction } from './serverRestrictions.ts';

/** In letters, more than any model writes. A server that never ends would fill the page and the disk. */
const MAX_REPLY_LENGTH = 1_000_000;

/** What every cloud engine starts with. */
export interface Conversation {
  messages: CloudMessage[];
  onReady: () => void;
  /** Name of the saved engine that is attached to the character. Messages about failures mention it. */
  savedEngine?: string | null;
}

export interface ReplyRequest {
  messages: CloudMessage[];
  stopped: AbortSignal;
  /** Gets the reply so far and what was added. */
  onPiece: MessageListener;
}

export interface CloudReply {
  text: string;
  /** Why the reply ended, in the server's words, or its refusal to reply. */
  ending: string;
  /** The server has said that the reply is complete. Some never do. */
  isComplete?: boolean;
}

/**
 * Cloud engines get the whole conversation with every request. It is kept here. They report neither progress nor
 * statistics, and their failures fail the request.
 */
export abstract class CloudChatServiceBase extends ChatServiceEvents implements ChatService {
  messages: CloudMessage[];
  /** Restrictions that the server has reported in this chat. */
  private readonly restrictions = new Set<ServerRestriction>();
  /** Stops the running request. */
  private stopper = new AbortController();

  private readonly savedEngine: Conversation['savedEngine'];

  constructor({ messages, savedEngine, onReady }: Conversation) {
    super();
    this.messages = messages;
    this.savedEngine = savedEngine;
    this.onReady(onReady);
    onReady();
  }

  /** Sends one streamed request. */
  protected abstract requestReply(request: ReplyRequest): Promise<CloudReply>;

  async sendMessage(batch: ChatServiceMessage[]): Promise<void> {
    const stopped = this.beginRequest();
    await this.foldNewMessages(batch);
    await this.answer(stopped, batch);
  }

  async foldNewMessages(batch: ChatServiceMessage[]): Promise<void> {
    this.messages = await appendTurns(this.messages, batch);
  }

  async regenLastMessage(instruction = ''): Promise<void> {
    const before = this.messages;
    const question = this.popUntilLastAssistantMessageReturnLastUserMsg();
    try {
      if (!question) throw new Error('There is no message to answer yet.');
      this.messages = await appendTurns([...this.messages, question], [{ role: 'context', msg: instruction }]);
      await this.answer(this.beginRequest());
      // Stopped before the first word: the earlier reply stays.
      if (this.messages.at(-1)?.role === 'user') this.messages = before;
    } catch (error) {
      this.messages = before;
      throw error;
    }
  }

  /** Removes the last reply, if there is one, and its question. Returns the question. */
  popUntilLastAssistantMessageReturnLastUserMsg(): CloudMessage | undefined {
    const unanswered = this.messages.at(-1)?.role === 'user';
    const end = unanswered ? this.messages.length : this.messages.findLastIndex(({ role }) => role === 'assistant');
    const question = this.messages.slice(0, Math.max(end, 0)).findLastIndex(({ role }) => role === 'user');
    const asked = this.messages[question];
    this.messages = this.messages.slice(0, Math.max(question, 0));
    return asked;
  }

  hasInContext(text: string): boolean {
    return this.messages.some((message) => textOf(message).includes(text));
  }

  async infer(prompt: string, _grammar: string | null): Promise<string> {
    const system = this.messages.filter(({ role }) => role === 'system');
    const question: CloudMessage = { role: 'user', content: prompt };
    return this.requestText([...system, question], this.beginRequest(), (_reply, piece) =>
      this.events.emit('infer', piece),
    );
  }

  async stopGenerating(): Promise<void> {
    this.stopper.abort();
  }

  async continueLastMessage(_prefix: string): Promise<void> {
    throw new Error('Cloud models currently do not support continuing the last message.');
  }

  async sendRawMessage(_text: string, _grammar: string | null): Promise<void> {
    throw new Error('Send raw message is not implemented for Cloud APIs.');
  }

  dispose(): void {}

  private beginRequest(): AbortSignal {
    this.stopper = new AbortController();
    return this.stopper.signal;
  }

  private async answer(stopped: AbortSignal, batch?: ChatServiceMessage[]): Promise<void> {
    const reply = await this.requestFittingReply(stopped, batch).catch((error) => {
      const name = this.savedEngine;
      throw name
        ? new Error(`${messageOf(error)}\n\n${t('This character uses the saved engine "{{name}}".', { name })}`)
        : error;
    });
    this.messages.push(...replyTurn(reply));
    this.events.emit('ready', undefined);
  }

  /**
   * When the conversation is too long for the model, the oldest turns are removed. If that isn't enough, only the new
   * batch is sent, without the unanswered question before it.
   */
  private async requestFittingReply(stopped: AbortSignal, batch?: ChatServiceMessage[]): Promise<string> {
    let hasBegun = false;
    const onPiece: MessageListener = (...message) => {
      hasBegun = true;
      this.events.emit('message', message);
    };
    for (let messages = this.messages; ; ) {
      try {
        const reply = await this.requestText(messages, stopped, onPiece);
        this.messages = messages;
        return reply;
      } catch (error) {
        const share = hasBegun ? undefined : shareThatFits(messageOf(error));
        if (share === undefined) throw error;
        const shorter = withoutOldestTurns(messages, share);
        if (shorter.length < messages.length) {
          messages = shorter;
        } else if (batch) {
          messages = await appendTurns(messages.slice(0, 1), batch);
          batch = undefined;
        } else throw error;
      }
    }
  }

  /** The text is empty only when the request was stopped. */
  private async requestText(messages: CloudMessage[], stopped: AbortSignal, onPiece: MessageListener): Promise<string> {
    const fitting = this.applyRestrictions(messages);
    try {
      const { text, ending } = await this.requestReply({
        messages: fitting,
        stopped,
        onPiece: (fullText, piece) => {
          onPiece(fullText, piece);
          if (fullText.length > MAX_REPLY_LENGTH) this.stopper.abort();
        },
      });
      // Reasoning alone is no reply. Without an ending nothing is known about it but that the address is right.
      const words = ending ? withoutThoughts(text) : text.trim();
      if (!words && !stopped.aborted) throw new Error(describeSilence(ending));
      return text;
    } catch (error) {
      const restriction = SERVER_RESTRICTIONS.find(({ refusal }) => refusal.test(messageOf(error)));
      if (!restriction || this.restrictions.has(restriction)) throw error;
      this.restrictions.add(restriction);
      if (areObjectsEqual(this.applyRestrictions(messages), fitting)) throw error;
      return this.requestText(messages, stopped, onPiece);
    }
  }

  private applyRestrictions(messages: CloudMessage[]): CloudMessage[] {
    const restrictions = SERVER_RESTRICTIONS.filter((restriction) => this.restrictions.has(restriction));
    const fitting = restrictions.reduce((turns, restriction) => restriction.apply(turns), messages);
    // A prompt format can switch the system prompt off.
    return mergeTurns(fitting.filter((message) => textOf(message).trim() || imagesOf(message).length));
  }
}

function describeSilence(ending: string): string {
  if (!ending) return 'This address answers without a reply. Please check the API endpoint and the model.';
  if (/^(stop|end_turn|complete)$/i.test(ending)) return 'The model ended its reply before the first word.';
  if (/^(length|max_tokens)$/i.test(ending)) return 'The model reached its limit before the first word of its reply.';
  return t('The model gives no reply: {{reason}}', { reason: ending });
}
