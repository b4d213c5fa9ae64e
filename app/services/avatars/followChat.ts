import type { StoreApi } from 'zustand/vanilla';
import type { ChatSessionState } from '../chat/session/ChatSessionState.ts';
import { isModelsTurn } from '../chat/turns/ChatPhase.ts';

/** Events for an animated figure. It may ignore some of them. */
export interface AvatarHandle {
  startTalking(): void;
  stopTalking(): void;
  /** The model starts to work on a reply. */
  startThinking(): void;
  /** The label is the mood of the latest text. */
  updateSentiment(label: string): void;
}

type Followed = Pick<ChatSessionState, 'phase' | 'sentiment' | 'isSpeaking'>;

/** Passes the events of a chat to the visible figure, until the returned function is called. */
export function followChat(chat: Pick<StoreApi<Followed>, 'subscribe'>, figure: () => AvatarHandle | null): () => void {
  return chat.subscribe((now, before) => {
    if (isModelsTurn(now.phase) && !isModelsTurn(before.phase)) figure()?.startThinking();
    if (now.sentiment && now.sentiment !== before.sentiment) figure()?.updateSentiment(now.sentiment.label);
    if (now.isSpeaking && !before.isSpeaking) figure()?.startTalking();
    if (!now.isSpeaking && before.isSpeaking) figure()?.stopTalking();
  });
}
