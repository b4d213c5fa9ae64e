import type { ChatView } from '../../components/chat/ChatView.ts';
import { StatusLine } from '../../components/chat/StatusLine.tsx';
import { useChat } from '../../components/chat/useChat.ts';
import { t } from '../../i18n/translation.ts';
import type { ChatSessionState } from '../../services/chat/session/ChatSessionState.ts';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';

/** The status of the voice chat. */
export function VoiceStatus({ view }: { view: ChatView }) {
  const name = useChat(view, (state) => state.chatName);
  const status = useChat(view, ({ voice }) => voice.status);
  const isThinking = useChat(view, (state) => isTalking(state) && !state.streaming?.message);
  // The messages, which usually show this, are hidden.
  const work = useChat(view, (state) => (isTalking(state) ? state.imageStatus || state.agentStatus : null));
  const words = status || work ? t(status || work || '') : isThinking ? `${name} ${t('is thinking...')}` : null;
  return <StatusLine>{words}</StatusLine>;
}

const isTalking = ({ voice, phase }: ChatSessionState) => voice.isOn && !voice.isPaused && isModelsTurn(phase);
