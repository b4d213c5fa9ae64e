/**
 * What the services behind a chat offer to a message's context. Memories, references and agents are each there only
 * while their mini-app is enabled.
 */

export interface RecalledMemory {
  /** 0 for a notice that nothing is remembered. */
  id: number;
  summary: string | null;
  rawText: string | null;
  /** Milliseconds. */
  maxTimestamp: number;
}

export interface MemorySource {
  recall(text: string, firstName: string): Promise<RecalledMemory[] | null | undefined>;
}

export interface ReferenceSource {
  getContext(text: string): Promise<{ content: string }[] | null | undefined>;
}

export interface ToolResult {
  output: unknown;
  grammar?: string | null;
  /** File name of a picture in the chat images' folder. */
  imgPath?: string | null;
}

/** A card that the user sees while a tool works. */
export interface InterimResult {
  title: string;
  snippet: string;
  link?: string;
  icon: string;
}

export interface AgentExecutionContext {
  /** Newest first. */
  chatHistory: { fromUser: boolean; message: string }[];
  abortSignal: AbortSignal | null;
  /** The text is the model's reply, not the user's message. */
  is_output: boolean;
  is_voice_mode: boolean;
  characterId: string;
  sessionId: string;
  originalInput?: string;
  startAtToolIndex?: number;
  shortTermMemory?: string | null;
}

/** How a tool stands in the chat while it works. */
export interface ToolAtWork {
  name: string;
  icon: string;
}

export type OnAgentStatus = (message: string, tool: ToolAtWork | null, items: InterimResult[] | null) => void;

export interface AgentSource {
  getGrammar(): string | null | Promise<string | null>;
  run(text: string, context: AgentExecutionContext, onStatus: OnAgentStatus): Promise<ToolResult[]>;
}
