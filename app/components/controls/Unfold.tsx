import { StyleSheet } from 'react-native';
import { Text } from '../text/Text.tsx';
import { colour, space } from '../theme/theme.ts';
import { Press } from './Press.tsx';

interface Props {
  children: string;
  isOpen: boolean;
  onPress: () => void;
}

/** Words that show what few need. */
export const Unfold = ({ children, isOpen, onPress }: Props) => (
  <Press aria-expanded={isOpen} onPress={onPress} style={styles.press}>
    <Text as="note" style={styles.words}>
      {children}
    </Text>
  </Press>
);

const styles = StyleSheet.create({
  // High enough for a finger, without room of its own.
  press: { alignSelf: 'flex-start', paddingVertical: space.m, marginVertical: -space.m },
  words: { color: colour.link, textDecorationLine: 'underline' },
});
