import { StyleSheet, View } from 'react-native';
import type { ChatView } from '../../components/chat/ChatView.ts';
import { useChat } from '../../components/chat/useChat.ts';
import { Text } from '../../components/text/Text.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { colour, radius, space } from '../../components/theme/theme.ts';
import type { ChatSessionState } from '../../services/chat/session/ChatSessionState.ts';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';

/** What a talk waits for. It has its own ground, for voice chat lights up the room behind it. */
export function VoiceStatus({ view }: { view: ChatView }) {
  const { t } = useTranslation();
  const name = useChat(view, (state) => state.chatName);
  const status = useChat(view, ({ voice }) => voice.status);
  const isThinking = useChat(view, (state) => isTalking(state) && !state.streaming?.message);
  // The talk hides where this stands otherwise.
  const work = useChat(view, (state) => (isTalking(state) ? state.imageStatus || state.agentStatus : null));
  const words = status || work ? t(status || work || '') : isThinking ? `${name} ${t('is thinking...')}` : null;
  return (
    <View role="status" style={styles.place}>
      {words ? (
        <Text as="note" style={styles.words}>
          {words}
        </Text>
      ) : null}
    </View>
  );
}

const isTalking = ({ voice, phase }: ChatSessionState) => voice.isOn && !voice.isPaused && isModelsTurn(phase);

const styles = StyleSheet.create({
  place: { alignItems: 'center' },
  words: {
    marginBottom: space.s,
    paddingHorizontal: space.m,
    paddingVertical: space.xs,
    borderRadius: radius.full,
    backgroundColor: colour.glass,
    textAlign: 'center',
  },
});
