import { messageOf } from '../../utils/errors.ts';
import type { ChatHistoryTurn, ChatService, ChatServiceMessage, MessageListener } from '../ChatService.ts';
import { type CloudMessage, foldTurns, openConversation, takeTurns } from './cloudMessages.ts';
import { shareThatFits, withoutOldestTurns } from './contextLimit.ts';

/** What every cloud engine is made with. */
export interface Conversation {
  systemPrompt: string;
  history: ChatHistoryTurn[];
  greeting?: string | null;
  onReady: () => void;
}

export interface CloudReply {
  text: string;
  /** How the server says why the reply ended, or what it says in place of one. */
  ending: string;
}

/** The conversation stays on this device and goes along whole with every request. */
export abstract class CloudChatServiceBase implements ChatService {
  messages: CloudMessage[];
  private readonly readyListeners: (() => void)[] = [];
  private readonly messageListeners: MessageListener[] = [];
  private readonly inferMsgListeners: ((piece: string) => void)[] = [];
  /** Of the request that runs. */
  private stopper = new AbortController();

  constructor({ systemPrompt, history, greeting, onReady }: Conversation) {
    this.messages = openConversation(systemPrompt, history, greeting);
    this.onReady(onReady);
    onReady();
  }

  /** One streamed request; `onPiece` gets the reply so far and what was added. */
  protected abstract requestReply(
    messages: CloudMessage[],
    stopped: AbortSignal,
    onPiece: MessageListener,
  ): Promise<CloudReply>;

  async sendMessage(batch: ChatServiceMessage[]): Promise<void> {
    const stopped = this.beginRequest();
    await this.foldNewMessages(batch);
    await this.answer(stopped, batch);
  }

  async foldNewMessages(batch: ChatServiceMessage[]): Promise<void> {
    this.messages = await foldTurns(this.messages, batch);
  }

  async regenLastMessage(): Promise<void> {
    const before = this.messages;
    const question = this.popUntilLastAssistantMessageReturnLastUserMsg();
    try {
      if (!question) throw new Error('There is no message to answer yet.');
      this.messages.push(question);
      await this.answer(this.beginRequest());
      // Stopped before the first word of another reply: the earlier one holds.
      if (this.messages.at(-1)?.role === 'user') this.messages = before;
    } catch (error) {
      this.messages = before;
      throw error;
    }
  }

  /** Cuts the last reply and its question off; a question whose reply failed has none. Gives the question. */
  popUntilLastAssistantMessageReturnLastUserMsg(): CloudMessage | undefined {
    const unanswered = this.messages.at(-1)?.role === 'user';
    const end = unanswered ? this.messages.length : this.messages.findLastIndex(({ role }) => role === 'assistant');
    const question = this.messages.slice(0, Math.max(end, 0)).findLastIndex(({ role }) => role === 'user');
    const asked = this.messages[question];
    this.messages = this.messages.slice(0, Math.max(question, 0));
    return asked;
  }

  async infer(prompt: string, _grammar: string | null): Promise<string> {
    const system = this.messages.filter(({ role }) => role === 'system');
    const question: CloudMessage = { role: 'user', content: prompt };
    return this.requestText([...system, question], this.beginRequest(), (_reply, piece) => {
      for (const listener of this.inferMsgListeners) listener(piece);
    });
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

  onReady(listener: () => void): void {
    this.readyListeners.push(listener);
  }

  onMessage(listener: MessageListener): void {
    this.messageListeners.push(listener);
  }

  onInfer(listener: (piece: string) => void): void {
    this.inferMsgListeners.push(listener);
  }

  /** The cloud reports neither progress nor statistics, and its failures fail the request. */
  onProgress(): void {}
  onStats(): void {}
  onError(): void {}

  dispose(): void {}

  private beginRequest(): AbortSignal {
    this.stopper = new AbortController();
    return this.stopper.signal;
  }

  private async answer(stopped: AbortSignal, batch?: ChatServiceMessage[]): Promise<void> {
    const reply = await this.requestFittingReply(stopped, batch);
    if (reply.trim()) this.messages.push({ role: 'assistant', content: reply });
    for (const listener of this.readyListeners) listener();
  }

  /**
   * When the conversation has grown too long for the model, its oldest turns are left out from then on. At last only the
   * new batch is sent: the question that it joined may be what is too long.
   */
  private async requestFittingReply(stopped: AbortSignal, batch?: ChatServiceMessage[]): Promise<string> {
    let hasBegun = false;
    const onPiece: MessageListener = (fullText, piece) => {
      hasBegun = true;
      for (const listener of this.messageListeners) listener(fullText, piece);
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
          messages = await foldTurns(messages.slice(0, 1), batch);
          batch = undefined;
        } else throw error;
      }
    }
  }

  /** Nothing comes only when it was stopped. */
  private async requestText(messages: CloudMessage[], stopped: AbortSignal, onPiece: MessageListener): Promise<string> {
    const { text, ending } = await this.requestReply(takeTurns(messages), stopped, onPiece);
    if (!text.trim() && !stopped.aborted) throw new Error(describeSilence(ending));
    return text;
  }
}

function describeSilence(ending: string): string {
  if (!ending) return 'This address answers without a reply. Please check the API endpoint and the model.';
  if (/^(stop|end_turn|complete)$/i.test(ending)) return 'The model ended its reply before the first word.';
  if (/^(length|max_tokens)$/i.test(ending)) return 'The model reached its limit before the first word of its reply.';
  return `The model gives no reply: ${ending}`;
}
