import type { ChatMessage } from '../../services/chat/turns/ChatState.ts';

export interface Edit {
  kind: 'edit';
  key: string;
  timestamp: number;
  /** The current text of the message, and the changed one. */
  text: string;
  edited: string;
}

/** The changed texts of editors that were closed without an answer, alone or with their chat. */
const unfinished = new Map<string, string>();

/** The key of a message is another one when the chat was opened again. */
const idOf = ({ timestamp, text }: Pick<Edit, 'timestamp' | 'text'>) => `${timestamp} ${text}`;

export const keepEdit = (edit: Edit): unknown => unfinished.set(idOf(edit), edit.edited);

export const endEdit = (edit: Edit): unknown => unfinished.delete(idOf(edit));

/** Goes on with the unfinished edit of this message. */
export function beginEdit({ key, timestamp }: Pick<ChatMessage, 'key' | 'timestamp'>, text: string): Edit {
  return { kind: 'edit', key, timestamp, text, edited: unfinished.get(idOf({ timestamp, text })) ?? text };
}
