/*
 * Frames a verse in a card with a large quotation mark above and a book icon below.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../../design/Icon.tsx';
import { Text } from '../../../../design/Text.tsx';
import { colour, elevation, radius, space } from '../../../../design/theme.ts';

/**
 * Takes one plain string. The quotation mark is decoration and is hidden from screen readers.
 */
export const VerseBox = ({ children }: { children: string }) => (
  <View style={styles.box}>
    <Text as="display" aria-hidden style={styles.mark}>
      ‟
    </Text>
    <Text as="chat">{children}</Text>
    <View style={styles.book}>
      <Icon name="ph:book-open-fill" color={colour.muted} />
    </View>
  </View>
);

/**
 * The mark and the book are positioned absolutely and take up no space, so the larger padding at
 * the top and bottom makes room for them.
 */
const styles = StyleSheet.create({
  box: {
    paddingTop: 36,
    paddingBottom: 44,
    paddingHorizontal: space.xl,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
    ...elevation.card,
  },
  mark: { position: 'absolute', top: 8, left: 14, fontSize: 48, lineHeight: 48, color: colour.muted },
  book: { position: 'absolute', right: 14, bottom: 12 },
});
