import type { ChatMessage } from '../../services/chat/turns/ChatState.ts';

export interface Edit {
  kind: 'edit';
  key: string;
  timestamp: number;
  /** The current text of the message, and the changed one. */
  text: string;
  edited: string;
}

/** The changed text of an editor that hasn't been answered: it was closed by mistake, or the lock closed its chat. */
let unfinished: Edit | null = null;

export const keepEdit = (edit: Edit | null): void => {
  unfinished = edit;
};

/** Goes on with the unfinished edit of this message. Its key is another one when the chat was opened again. */
export function beginEdit({ key, timestamp }: Pick<ChatMessage, 'key' | 'timestamp'>, text: string): Edit {
  const isSame = unfinished?.timestamp === timestamp && unfinished.text === text;
  return { kind: 'edit', key, timestamp, text, edited: isSame && unfinished ? unfinished.edited : text };
}
