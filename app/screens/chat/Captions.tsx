import { StyleSheet, View } from 'react-native';
import { Text } from '../../../design/Text.tsx';
import { colour, fadeEdges, radius, space } from '../../../design/theme.ts';
import type { ChatView } from '../../components/chat/ChatView.ts';
import { useChat } from '../../components/chat/useChat.ts';
import { useStreamingReply } from '../../components/message/useStreamingReply.ts';
import { t } from '../../i18n/translation.ts';
import type { Character } from '../../models/characters/Character.ts';
import type { ChatMessage } from '../../services/chat/turns/ChatState.ts';
import { splitMessage, startsWithThinking } from '../../services/chat/turns/splitMessage.ts';

const NONE: readonly ChatMessage[] = [];

interface Props {
  view: ChatView;
  character: Character;
}

/** Subtitles of a voice chat. The newest line is at the bottom, older ones fade out at the top. */
export function Captions({ view, character }: Props) {
  const isShown = useChat(view, ({ voice, minimisesChat }) => voice.isOn && minimisesChat);
  const entries = useChat(view, (state) => (isShown ? state.entries : NONE));
  const engine = useChat(view, (state) => state.inferenceSettings);
  const growing = useStreamingReply(view.session.store, isShown);
  if (!entries.length) return null;
  const line = (entry: ChatMessage, isGrowing = false) => {
    const isMine = entry.characterId === 'user';
    const message = entry.displayMsg ?? entry.message;
    const options = { isGrowing, isMine, startsWithThinking: startsWithThinking(message, isGrowing, engine) };
    const { text } = splitMessage(message, options);
    return text ? (
      <Text key={entry.key} as="note" style={isGrowing ? styles.growing : styles.said}>
        <Text as="strong" style={isGrowing && styles.growing}>
          {isMine ? t('Me') : character.charCard.data.name}:
        </Text>{' '}
        {text}
      </Text>
    ) : null;
  };
  return (
    <View style={styles.box}>
      <View role="log" aria-label={t('Chat')} tabIndex={0} style={styles.lines}>
        {growing ? line(growing, true) : null}
        {entries.map((entry) => line(entry))}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  box: {
    marginHorizontal: space.m,
    marginBottom: space.s,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
    overflow: 'hidden',
  },
  // Reversed, so that the box stays scrolled to the newest line.
  lines: {
    flexDirection: 'column-reverse',
    maxHeight: 98,
    gap: space.xs,
    paddingHorizontal: space.l,
    paddingVertical: 10,
    overflowY: 'auto',
    ...fadeEdges(26),
  } as object,
  said: { color: colour.secondaryText },
  growing: { color: colour.link },
});
