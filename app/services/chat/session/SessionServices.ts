import type { Character } from '../../../models/characters/Character.ts';
import type { Persona } from '../../../models/User.ts';
import type {
  AgentSource,
  MemorySource,
  RecalledMemory,
  ReferenceSource,
  ToolResult,
} from '../context/contextSources.ts';

/** Turns texts into vectors; memories and references share one. */
export interface Embeddings {
  primeCaches(): void | Promise<void>;
  dispose(): void | Promise<void>;
}

export interface SessionMemories extends MemorySource {
  /** The character's newest memory, which later recalls leave out. */
  recallLastMemory(characterId: string): Promise<RecalledMemory | null | undefined>;
  /** Collects what was said since the last time. */
  createNewMemoriesForSession(sessionId: string, persona: Persona, character: Character): Promise<void>;
}

export interface ReplyToolResult extends ToolResult {
  /** File name of a picture in the chat images' folder. */
  imgPath?: string | null;
}

export interface SessionAgents extends AgentSource {
  getSystemPrompt(): string;
  run(...run: Parameters<AgentSource['run']>): Promise<ReplyToolResult[]>;
  dispose(): void | Promise<void>;
}

/** From the user's language to the model's, or from the model's to the one in which replies are shown. */
export interface Translator {
  translate(text: string): Promise<string>;
  /** Only the latest text counts. A sentence is complete unless it is the text's last, open one. */
  translateNext(
    text: string,
    onResult: (translation: string, source: string) => void,
    onSentence: (sentence: string, isComplete: boolean) => void,
  ): void | Promise<void>;
}

/** Listening and speaking. It asks the session to send what it heard. */
export interface SessionVoice {
  /** Talk goes back and forth: listening and speaking in turns. */
  isVoiceChatOn(): boolean;
  /** The model takes its turn. */
  stopListening(): Promise<void>;
  /** A reply as it comes. Whether it is spoken is the voice's own matter. */
  addFragment(piece: string): void;
  /** A sentence of a translated reply. */
  addSentence(sentence: string, isComplete: boolean): void;
  /** The reply has ended: what is left is spoken, and listening may go on behind it. */
  endReply(): void;
  dispose(): void | Promise<void>;
}

/** Moods of the character: backgrounds and the animated avatar. */
export interface SessionExpressions {
  /** Null leaves the background as it is. */
  adjustExpression(text: string): Promise<string | null>;
  startThinking(): void;
}

/** The parts of a chat that mini-apps bring. One that is missing, or gives null, is skipped. */
export interface SessionServices {
  createEmbeddings(): Promise<Embeddings>;
  /** Recalls nothing that ended after `cutOff`, in milliseconds; null for the time of each call. */
  createMemories(characterId: string, embeddings: Embeddings, cutOff: number | null): Promise<SessionMemories>;
  createReferences(embeddings: Embeddings, referenceIds: number[]): Promise<ReferenceSource>;
  getReferenceOverallSummary(referenceId: number): Promise<string | null | undefined>;
  /** Without `agentIds` all agents; `scrapeWebpage` gives a page's HTML. */
  createAgents(scrapeWebpage: (address: string) => Promise<string>, agentIds: string[] | null): Promise<SessionAgents>;
  /** "en-de" and the like. */
  createTranslator(languagePair: string): Promise<Translator>;
  /** The memory has a new summary: the vector of the old one misleads. */
  forgetSummaryVector(characterId: string, memoryId: number): Promise<void>;
  voice: SessionVoice;
  expressions: SessionExpressions;
  /** Makes a picture and gives the path of its file, which is the caller's to move. */
  generateImage(character: Character, prompt: string, onStatus: (status: string) => void): Promise<string>;
}

/** Each mini-app's subsystem adds what it brings to every chat. */
export const MINI_APP_SERVICES: Partial<SessionServices> = {};
