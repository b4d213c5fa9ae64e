import type { Character } from '../../models/characters/Character.ts';
import type { ChatType } from '../../models/promptFormats.ts';

/** What opens the chat with one character. */
export interface ChatScreenParams {
  sessionId: string;
  /** Chats with the same id share what the engine has read of their common start. */
  promptCacheId: string;
  /** The system prompt, its placeholders not filled yet. */
  prompt: string;
  /** Shown above the first message. */
  displayPrompt: string | null;
  /** Takes the place of the character's own scenario. */
  overrideScene: string | null;
  /** Put into the message input. */
  defaultInput: string | null;
  /** Marks of texts from outside that messages hold: no agent takes them for the user's wish. See `ownWords`. */
  sharedMarks?: string;
  greeting: string | null;
  chatType: ChatType;
  chatName: string;
  character: Character;
  /** Grows with what is attached while the chat is open. */
  referenceIds: number[];
  /** The documents that the chat is about, since it began. */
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
