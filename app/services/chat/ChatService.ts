/** One turn of a batch. */
export interface ChatServiceMessage {
  /**
   * "context" is text for the model that the user did not write. An "assistant" turn takes the place of the last reply,
   * so it stands first in its batch.
   */
  role: 'user' | 'assistant' | 'system' | 'context';
  msg: string;
  /** GBNF text that constrains the reply; the last one of a batch counts. */
  grammar?: string | null;
  /** Path or "file://" address of a picture. */
  imgPath?: string | null;
}

/** An earlier message. Histories run from the oldest to the newest. */
export interface ChatHistoryTurn {
  fromUser: boolean;
  message: string;
  /** "file://" address of a picture that the user has sent with it. */
  imgPath?: string | null;
}

/** A value that the engine doesn't report is 0. */
export interface ReplStats {
  /** Tokens a second while reading and while writing. */
  prefillTps: number;
  decodeTps: number;
  /** Percent of the context. */
  contextUsage: number;
}

/** `fullText` is the reply so far, `piece` what it gained: the pieces of a reply, joined, are its last full text. */
export type MessageListener = (fullText: string, piece: string) => void;

/** A chat with one model, on this device or in the cloud. It writes one reply at a time. */
export interface ChatService {
  /**
   * Sends new turns and starts a reply; without turns the current reply goes on. On the device it completes when the
   * turns are handed over, in the cloud when the reply has ended.
   */
  sendMessage(batch: ChatServiceMessage[]): Promise<void>;
  /** Drops the last reply and writes it anew. */
  regenLastMessage(): Promise<void>;
  /** Goes on writing behind `prefix`, the reply as the user left it. */
  continueLastMessage(prefix: string): Promise<void>;
  /** The reply ends early, and `onReady` follows as always. */
  stopGenerating(): Promise<void>;
  /** Hands over text exactly as it stands. */
  sendRawMessage(text: string, grammar: string | null): Promise<void>;
  /** Whether a text of an earlier request is still in the model's context, as far as can be told. */
  hasInContext(text: string): boolean;
  /** One text outside the chat. */
  infer(prompt: string, grammar: string | null): Promise<string>;
  /** Ready for input: once after the start, and again after every reply. */
  onReady(listener: () => void): void;
  onMessage(listener: MessageListener): void;
  /** 0 to 1: loading, then reading the prompt. */
  onProgress(listener: (fraction: number) => void): void;
  onStats(listener: (stats: ReplStats) => void): void;
  /** Failures of an engine on this device; in the cloud `sendMessage` fails instead. */
  onError(listener: (message: string) => void): void;
  onInfer(listener: (piece: string) => void): void;
  dispose(): void;
}
