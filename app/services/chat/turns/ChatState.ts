import type { ChatHistoryEntry } from '../../database/ChatTables.ts';
import type { RecalledMemory } from '../context/contextSources.ts';
import type { ChatPhase } from './ChatPhase.ts';

/** One message as a chat shows it. Its text is `displayMsg`, or `message` without one. */
export interface ChatMessage extends ChatHistoryEntry {
  /** Names the message while the chat is open. Unlike `id`, which is 0 or less until it is stored, it never changes. */
  key: string;
  /** What the character remembered for this reply. */
  memory: RecalledMemory | null;
  /** The passages of reference documents that went into this reply. */
  lorebookContext: string | null;
  /** What the model got of documents with this question. It isn't stored. */
  documents?: readonly string[];
  /** The chat shows it, but it wasn't sent to the engine. */
  unsent: boolean;
  /** Its translation isn't complete. */
  isTranslating?: boolean;
  /** For a version that was stopped: the complete one, which stays stored until the chat goes on from this one. */
  complete?: Pick<ChatHistoryEntry, 'message' | 'displayMsg' | 'imgPath'>;
}

export interface PerformanceStats {
  cpuCores: number;
  /** Percent, one busy core being 100. */
  usedCpu: number;
  /** MB. */
  usedRam: number;
  uiFps: number;
  /** Tokens a second while reading and while writing. */
  prefillTps: number;
  decodeTps: number;
  /** Percent of the context. */
  contextUsage: number;
}

/** What the screens of all kinds of chat draw. */
export interface ChatState {
  /** Whose turn it is. */
  phase: ChatPhase;

  /** The loaded messages, newest first. */
  entries: readonly ChatMessage[];
  /** Older messages are stored: `loadOlder` brings the next ones. */
  hasOlder: boolean;
  /** The reply that is being written. When it ends, it moves into `entries` with the same `key`. */
  streaming: ChatMessage | null;

  /** Why the engine did not start. */
  engineError: string | null;
  /** The model's file is being downloaded: `loadProgress` is the progress of that. */
  isDownloading: boolean;
  /** 0 to 1: the model loads, or reads the prompt. */
  loadProgress: number;
  /** Seconds left to load; 0 or less when unknown. */
  loadEstimate: number;
  /** Null unless the user wants to see it. */
  performance: PerformanceStats | null;

  /** The message field. */
  inputText: string;
  enterKeySends: boolean;
  /** The newest message stays in view while it grows. */
  keepScrollAtBottom: boolean;
}

export const NEW_CHAT: ChatState = {
  phase: 'loading',
  entries: [],
  hasOlder: false,
  streaming: null,
  engineError: null,
  isDownloading: false,
  loadProgress: 0,
  loadEstimate: -1,
  performance: null,
  inputText: '',
  enterKeySends: true,
  keepScrollAtBottom: true,
};
