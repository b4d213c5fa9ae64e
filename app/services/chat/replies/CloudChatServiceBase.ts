import type { ChatHistoryTurn, ChatService, ChatServiceMessage, MessageListener } from '../ChatService.ts';
import { type CloudMessage, foldTurns, openConversation, textOf } from './cloudMessages.ts';

/** What every cloud engine is made with. */
export interface Conversation {
  systemPrompt: string;
  history: ChatHistoryTurn[];
  greeting?: string | null;
  onReady: () => void;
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

  /** One streamed request; `onPiece` gets the reply so far and what was added. Gives the whole reply. */
  protected abstract requestReply(
    messages: CloudMessage[],
    stopped: AbortSignal,
    onPiece: MessageListener,
  ): Promise<string>;

  async sendMessage(batch: ChatServiceMessage[]): Promise<void> {
    const stopped = this.beginRequest();
    await this.foldNewMessages(batch);
    await this.answer(stopped);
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
    } catch (error) {
      this.messages = before;
      throw error;
    }
  }

  /** Cuts the last reply and its question off; a question whose reply failed has none. Gives the question. */
  popUntilLastAssistantMessageReturnLastUserMsg(): CloudMessage | undefined {
    const unanswered = this.messages.at(-1)?.role === 'user';
    const end = unanswered ? this.messages.length : this.messages.findLastIndex(({ role }) => role === 'assistant');
    const question = this.messages
      .slice(0, Math.max(end, 0))
      .findLastIndex((message) => message.role === 'user' && textOf(message));
    const asked = this.messages[question];
    this.messages = this.messages.slice(0, Math.max(question, 0));
    return asked;
  }

  async infer(prompt: string, _grammar: string | null): Promise<string> {
    const system = this.messages.filter(({ role }) => role === 'system');
    return this.requestReply([...system, { role: 'user', content: prompt }], this.beginRequest(), (_reply, piece) => {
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

  private async answer(stopped: AbortSignal): Promise<void> {
    const reply = await this.requestReply(this.messages, stopped, (fullText, piece) => {
      for (const listener of this.messageListeners) listener(fullText, piece);
    });
    this.messages.push({ role: 'assistant', content: reply });
    for (const listener of this.readyListeners) listener();
  }
}
