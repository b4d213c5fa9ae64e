import type { StoreApi } from 'zustand/vanilla';
import type { ChatSessionState } from '../chat/session/ChatSessionState.ts';
import { isModelsTurn } from '../chat/turns/ChatPhase.ts';

/** What a figure is told. What it has no answer to does nothing. */
export interface AvatarHandle {
  startTalking(): void;
  stopTalking(): void;
  /** The model begins to work on a reply. */
  startThinking(): void;
  /** The mood of the latest text, by its label. */
  updateSentiment(label: string): void;
}

type Followed = Pick<ChatSessionState, 'phase' | 'sentiment' | 'isSpeaking'>;

/** The figure on show thinks, feels and speaks with the chat, until the returned function is called. */
export function followChat(chat: Pick<StoreApi<Followed>, 'subscribe'>, figure: () => AvatarHandle | null): () => void {
  return chat.subscribe((now, before) => {
    if (isModelsTurn(now.phase) && !isModelsTurn(before.phase)) figure()?.startThinking();
    if (now.sentiment && now.sentiment !== before.sentiment) figure()?.updateSentiment(now.sentiment.label);
    if (now.isSpeaking && !before.isSpeaking) figure()?.startTalking();
    if (!now.isSpeaking && before.isSpeaking) figure()?.stopTalking();
  });
}
