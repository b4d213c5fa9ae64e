import type { Character } from '../../models/characters/Character.ts';
import type { ChatType } from '../../models/promptFormats.ts';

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
  /** Attached documents are added while the chat is open. */
  referenceIds: number[];
  /** The documents with which the chat was started. */
  topicIds?: readonly number[];
  rolePlayId: number | null;
  non_interactive: boolean;
  forceUseSession?: boolean;
  examplePrompts: string[];
  temp: number;
  dynTempRange: number;
  topP: number;
  minP: number;
}
