/*
 * Draws a line of text with the chat's name, which a typewriter animation writes again and again,
 * and adds a percentage while a load is under way. Name and progress are read from the chat store
 * with separate selectors, so changes to the rest of the state don't render it again. An invisible
 * copy of the whole line gives the box its size, and the animated text lies over it.
 */
import { useEffect } from 'react';
import { AccessibilityInfo, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import type { StoreApi } from 'zustand/vanilla';
import { Text } from '../../../design/Text.tsx';
import { colour, onPicture, space, type } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import type { ChatState } from '../../services/chat/turns/ChatState.ts';
import { formatDecimals } from '../../services/utils/numbers.ts';
import { truncate } from '../../services/utils/text.ts';
import { TypeWriter } from '../text/TypeWriter.tsx';

/** Otherwise a long one leaves no room for the rest. */
const LONGEST_NAME = 30;

/** Shown during the model's turn. */
export function Thinking({ store }: { store: StoreApi<ChatState & { chatName: string }> }) {
  const name = useStore(store, (state) => state.chatName);
  // A fraction. Strictly between 0 and 1 it is shown as a percentage, so 0.5 is formatted as 50;
  // at 0 and at 1 nothing is shown.
  const progress = useStore(store, (state) => state.loadProgress);
  // The announcement, the invisible copy and the animation share this string, so the reserved
  // width fits what is typed.
  const words = `${truncate(name, LONGEST_NAME)} ${t('is thinking...')}`;
  // biome-ignore lint/correctness/useExhaustiveDependencies: said once, whatever changes meanwhile
  useEffect(() => AccessibilityInfo.announceForAccessibility(words), []);
  return (
    <View style={styles.thinking}>
      <View>
        <Text as="small" aria-hidden numberOfLines={1} style={styles.room}>
          {words}
        </Text>
        <TypeWriter
          loop
          speed={80}
          delay={500}
          textArray={[words]}
          containerStyle={styles.typing}
          textStyle={styles.typed}
          cursorStyle={styles.cursor}
        />
      </View>
      {progress > 0 && progress < 1 ? <Text as="small">({formatDecimals(progress * 100, 2)}%)</Text> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  thinking: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  // The full width is reserved from the start, so that the icon beside the text doesn't move.
  room: { opacity: 0, paddingRight: 6 },
  typing: { ...StyleSheet.absoluteFill, flexWrap: 'nowrap' },
  typed: { ...type.small, ...onPicture },
  cursor: { width: 2, height: 12, marginTop: 2, marginLeft: 2, borderRadius: 1, backgroundColor: colour.muted },
});
