import type { MiniAppName } from '../../../models/apps/MiniAppDefinition.ts';
import type { InferenceSettings } from '../../../models/User.ts';
import type { ChatHistoryEntry } from '../../database/ChatTables.ts';
import type { QuickAction } from '../../database/SmallTables.ts';
import type { InterimResult, RecalledMemory } from '../context/contextSources.ts';

/** One message as the chat shows it. Its text is `displayMsg`, or `message` without one. */
export interface ChatMessage extends ChatHistoryEntry {
  /** Names the message while the chat is open. Unlike `id`, which is 0 or less until it is stored, it never changes. */
  key: string;
  /** What the character remembered for this reply. */
  memory: RecalledMemory | null;
  /** The passages of reference documents that went into this reply. */
  lorebookContext: string | null;
}

/** What one tool of the agents has reported during this turn. */
export interface ToolStatus {
  name: string;
  icon: string;
  /** Oldest first. */
  statuses: readonly string[];
}

export interface TextColours {
  /** Null leaves the message view's own colour. */
  body: string | null;
  emphasis: string | null;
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

/**
 * Everything of a chat that a screen draws. Records are never changed in place: what is the same object looks the same,
 * and while a reply streams, only `streaming` changes.
 */
export interface ChatSessionState {
  chatName: string;

  /** The loaded messages, newest first. */
  entries: readonly ChatMessage[];
  /** Older messages are stored: `loadOlder` brings the next ones. */
  hasOlder: boolean;
  /** The reply that is being written. It belongs below `entries`, and joins them with the same `key` when it ends. */
  streaming: ChatMessage | null;
  /** Earlier versions of the newest reply, newest first: pages 1 and up. Page 0 is the newest entry itself. */
  alternatives: readonly string[];
  /** The page on show. The conversation goes on from it. */
  chosenPage: number;
  /** Stands above the first message, its placeholders filled. */
  displayPrompt: string | null;
  /** The memory with which a new chat began: it belongs to `displayPrompt`. */
  lastMemory: RecalledMemory | null;

  /** From opening to the engine's first ready: nothing can be sent. */
  loading: boolean;
  /** Why the engine did not start. `loading` stays on then. */
  engineError: string | null;
  /** 0 to 1: the model loads, or reads the prompt. */
  loadProgress: number;
  /** Seconds left to load; 0 or less when unknown. */
  loadEstimate: number;
  /** The model's turn: from sending to the end of the reply. */
  modelHasControl: boolean;

  /** The message field. */
  inputText: string;
  /** Address of a picture that goes with the next message. */
  attachedImage: string | null;
  attachedFile: AttachedFile | null;
  /** For the next reply only; "" for none. */
  instruction: string;
  enterKeySends: boolean;
  quickPrompts: readonly QuickAction[];

  /** Not empty while the user must choose an engine: `selectInferenceSettings` takes one of these. */
  engineChoices: readonly InferenceSettings[];
  inferenceSettings: InferenceSettings;
  /** Engine and system prompt in words, for "Chat Info". */
  chatInfo: string;

  /** What the agents are doing; null when nothing. */
  agentStatus: string | null;
  /** By tool. */
  toolStatuses: Readonly<Record<string, ToolStatus>>;
  /** Cards that stay until `clearInterimResults`. */
  interimResults: readonly InterimResult[];
  /** A picture that is being looked at or made: its address or asset name, and what happens to it. */
  inProgressImage: string | null;
  imageStatus: string;
  /** A memory was recalled for a message of this visit. */
  memoryGlow: boolean;

  /** Address of the user's own picture. */
  userImage: string | null;
  /** Asset name or address of a picture, or what the character names instead of one: "none", "rive-…". */
  background: string;
  /** Address of a video that plays over the background. */
  backgroundVideo: string | null;
  /** Of the dark cover over the background. */
  coverOpacity: number;
  userColours: TextColours;
  characterColours: TextColours;

  enabledApps: readonly MiniAppName[];
  defaultCharacterId: string;
  keepScrollAtBottom: boolean;
  /** Null unless the user wants to see it. */
  performance: PerformanceStats | null;
}

export interface AttachedFile {
  name: string | null;
  uri: string;
}
