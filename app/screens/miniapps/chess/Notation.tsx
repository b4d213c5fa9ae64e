import { useRef } from 'react';
import { ScrollView, StyleSheet } from 'react-native';
import { Text } from '../../../../design/Text.tsx';
import { colour, onPicture, space } from '../../../../design/theme.ts';

const UNBREAKABLE = '\u00a0';

/** The list of all moves. It scrolls to the newest one, and never breaks a line within a move. */
export function Notation({ rows }: { rows: readonly string[][] }) {
  const scroller = useRef<ScrollView>(null);
  const lines = rows.map((moves, index) => [`${index + 1}.`, ...moves].join(UNBREAKABLE));
  return (
    <ScrollView
      ref={scroller}
      style={styles.space}
      contentContainerStyle={styles.content}
      onContentSizeChange={() => scroller.current?.scrollToEnd({ animated: false })}
    >
      <Text as="note" selectable style={[onPicture, styles.text]}>
        {lines.join('    ')}
      </Text>
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  space: { flex: 1 },
  // Space for the round button at the right.
  content: { paddingLeft: space.xl, paddingRight: 90, paddingBottom: space.l },
  text: { color: colour.secondaryText, whiteSpace: 'pre-wrap' } as object,
});
