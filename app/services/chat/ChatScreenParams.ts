import type { Character } from '../../models/characters/Character.ts';
import type { ChatType } from '../../models/promptFormats.ts';

/** A document that the user or an agent has added to the chat. */
export interface AttachedDocument {
  id: number;
  /** Time of the message with which it came. */
  sentAt?: number;
}

/** Parameters of the route. */
export interface ChatScreenParams {
  sessionId: string;
  /** Chats with the same id share the engine's cache of the system prompt. */
  promptCacheId: string;
  /** The system prompt, with its placeholders. */
  prompt: string;
  /** Shown above the first message. */
  displayPrompt: string | null;
  /** Replaces the character's scenario. */
  overrideScene: string | null;
  /** Text for the message field. */
  defaultInput: string | null;
  /** Marks of texts from outside in the messages: agents must not act on their words. See `ownWords`. */
  sharedMarks?: string;
  greeting: string | null;
  chatType: ChatType;
  chatName: string;
  character: Character;
  /** The character's documents, or those that the chat is about. */
  referenceIds: readonly number[];
  /** The documents that the chat is about. */
  topicIds?: readonly number[];
  attached?: readonly AttachedDocument[] | undefined;
  rolePlayId: number | null;
  non_interactive: boolean;
  forceUseSession?: boolean;
  examplePrompts: string[];
  temp: number;
  dynTempRange: number;
  topP: number;
  minP: number;
}
