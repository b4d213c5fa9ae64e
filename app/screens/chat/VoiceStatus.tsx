import type { ChatView } from '../../components/chat/ChatView.ts';
import { StatusLine } from '../../components/chat/StatusLine.tsx';
import { useChat } from '../../components/chat/useChat.ts';
import { useTranslation } from '../../components/text/Translation.tsx';
import type { ChatSessionState } from '../../services/chat/session/ChatSessionState.ts';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';

/** What a talk waits for. */
export function VoiceStatus({ view }: { view: ChatView }) {
  const { t } = useTranslation();
  const name = useChat(view, (state) => state.chatName);
  const status = useChat(view, ({ voice }) => voice.status);
  const isThinking = useChat(view, (state) => isTalking(state) && !state.streaming?.message);
  // The talk hides where this stands otherwise.
  const work = useChat(view, (state) => (isTalking(state) ? state.imageStatus || state.agentStatus : null));
  const words = status || work ? t(status || work || '') : isThinking ? `${name} ${t('is thinking...')}` : null;
  return <StatusLine>{words}</StatusLine>;
}

const isTalking = ({ voice, phase }: ChatSessionState) => voice.isOn && !voice.isPaused && isModelsTurn(phase);
