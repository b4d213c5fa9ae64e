/** One turn of a batch. */
export interface ChatServiceMessage {
  /**
   * "context" is text for the model that the user did not write. An "assistant" turn replaces the last reply: it must be
   * the first of its batch.
   */
  role: 'user' | 'assistant' | 'system' | 'context';
  msg: string;
  /** GBNF text that constrains the reply; the last one of a batch counts. */
  grammar?: string | null;
  /** Path or "file://" address of a picture. */
  imgPath?: string | null;
  /** A user's turn that is too long for the model loses its beginning. Otherwise it isn't sent. */
  mayBeCut?: boolean;
}

/** An earlier message. The oldest comes first. */
export interface ChatHistoryTurn {
  fromUser: boolean;
  message: string;
  /** "file://" address of a picture that the user has sent with it. */
  imgPath?: string | null;
}

/** 0 for values that the engine doesn't report. */
export interface ReplStats {
  /** Tokens per second while reading and while writing. */
  prefillTps: number;
  decodeTps: number;
  /** Percent of the context. */
  contextUsage: number;
}

/** `fullText`: the reply so far. `piece`: the new part at its end. */
export type MessageListener = (fullText: string, piece: string) => void;

/** A chat with one model, on this device or in the cloud. It writes one reply at a time. */
export interface ChatService {
  /**
   * Sends new turns and starts a reply; without turns the current reply is continued. Settled when a local engine has the
   * turns, or when the reply of a cloud engine is complete. Fails when the user's message alone is too long for the
   * model.
   */
  sendMessage(batch: ChatServiceMessage[]): Promise<void>;
  /** Replaces the last reply with a new one. `instruction`: a text that is added to the question. */
  regenLastMessage(instruction?: string): Promise<void>;
  /** Continues the last reply. `prefix`: its text, which the user may have changed. */
  continueLastMessage(prefix: string): Promise<void>;
  /** `onReady` follows as after every reply. */
  stopGenerating(): Promise<void>;
  /** Sends the text without any formatting. Fails if one of the `lines` in it is too long for the model. */
  sendRawMessage(text: string, grammar: string | null, lines?: readonly string[]): Promise<void>;
  /** Whether a text of an earlier request is probably still in the model's context. */
  hasInContext(text: string): boolean;
  /** Writes a text that doesn't belong to the chat. */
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
