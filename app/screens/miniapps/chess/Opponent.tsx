import { useEffect, useRef } from 'react';
import { ActivityIndicator, ScrollView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Text } from '../../../../design/Text.tsx';
import { boardColours, colour, elevation, fadeEdges, onPicture, radius, space } from '../../../../design/theme.ts';
import { useIsNarrow } from '../../../components/layout/useIsNarrow.ts';
import { Portrait } from '../../../components/pictures/Portrait.tsx';
import { useAnnouncement } from '../../../components/text/useAnnouncement.ts';
import { t } from '../../../i18n/translation.ts';
import type { Character } from '../../../models/characters/Character.ts';
import { GREETING, type OpponentChat } from '../../../services/chess/OpponentChat.ts';

/** The portrait leaves room for the speech at a zoom of 200 %. */
const NARROW = 56;
/** Height of the longest speech. It scrolls. */
const SPEECH = 150;

interface Props {
  character: Character;
  opponentChat: OpponentChat;
  /** The opponent is choosing a move. */
  isThinking: boolean;
}

/** The opponent with its latest message. */
export function Opponent({ character, opponentChat, isThinking }: Props) {
  const { speech, isBusy } = useStore(opponentChat.state);
  // Announced only once, when the message is complete.
  useAnnouncement(!isBusy, speech);
  const isNarrow = useIsNarrow();
  const box = useRef<ScrollView>(null);
  useEffect(() => {
    if (isBusy) box.current?.scrollTo({ y: 0, animated: false });
  }, [isBusy]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: scrolls to the end when the text grows.
  useEffect(() => box.current?.scrollToEnd({ animated: false }), [speech]);
  return (
    <View style={styles.player}>
      <View style={[styles.person, isNarrow && styles.narrow]}>
        <Portrait
          source={character.imageName}
          name={character.charCard.data.name}
          size={isNarrow ? NARROW : 120}
          ring
        />
        <Text as="strong" aria-live="polite" style={[onPicture, styles.thinking]}>
          {isThinking ? t('Thinking...') : ' '}
        </Text>
      </View>
      <View style={styles.speech}>
        <View style={styles.tail} />
        <ScrollView ref={box} style={styles.dissolves} contentContainerStyle={styles.words}>
          <Text as="chat">{speech === GREETING ? t(GREETING) : speech}</Text>
          {isBusy ? <ActivityIndicator size={18} color={colour.primary} style={styles.spinner} /> : null}
        </ScrollView>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  player: { flexDirection: 'row', alignItems: 'flex-start', gap: space.l, paddingHorizontal: space.xl },
  person: { alignItems: 'center', gap: space.s },
  // As high as the longest speech, so that the board stays where it is.
  narrow: { width: NARROW, height: SPEECH },
  thinking: { color: colour.secondaryText },
  speech: {
    flex: 1,
    maxHeight: SPEECH,
    borderRadius: radius.l,
    borderTopLeftRadius: 6,
    backgroundColor: boardColours.speech,
    ...elevation.card,
  },
  tail: {
    position: 'absolute',
    left: -7,
    top: 18,
    width: 16,
    height: 16,
    borderRadius: 3,
    backgroundColor: boardColours.speech,
    transform: [{ rotate: '45deg' }],
  },
  dissolves: fadeEdges(0, 14),
  words: { paddingHorizontal: 14, paddingTop: 10, paddingBottom: 14 },
  spinner: { alignSelf: 'flex-start', marginTop: space.s },
});
