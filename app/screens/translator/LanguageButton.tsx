/*
 * Renders a pressable name with a downward caret, keeping no state and handing the press straight
 * to the caller. The name is printed as received, so the caller has to translate it first.
 */
import { StyleSheet } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, space } from '../../../design/theme.ts';

/** Shows the language of a text. A press opens the list. */
export const LanguageButton = ({ name, onPress }: { name: string; onPress: () => void }) => (
  <Press onPress={onPress} style={styles.button}>
    <Text as="label" style={styles.name}>
      {name}
    </Text>
    <Icon name="ph:caret-down-bold" size={14} color={colour.primary} />
  </Press>
);

/**
 * The automatic right margin takes the free space of a row and so pushes the next control to the
 * far edge. Button and name may both shrink, so a long name gives way.
 */
const styles = StyleSheet.create({
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    flexShrink: 1,
    minHeight: 44,
    marginRight: 'auto',
    paddingHorizontal: space.m,
  },
  name: { flexShrink: 1, color: colour.primary },
});
