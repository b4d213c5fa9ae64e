import { StyleSheet } from 'react-native';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, space } from '../../../design/theme.ts';

interface Props {
  children: string;
  isOpen: boolean;
  onPress: () => void;
}

/** Shows or hides additional content. */
export const ShowMoreButton = ({ children, isOpen, onPress }: Props) => (
  <Press aria-expanded={isOpen} onPress={onPress} style={styles.press}>
    <Text as="note" style={styles.words}>
      {children}
    </Text>
  </Press>
);

const styles = StyleSheet.create({
  // A large touch area that takes no additional space.
  press: { alignSelf: 'flex-start', paddingVertical: space.m, marginVertical: -space.m },
  words: { color: colour.link, textDecorationLine: 'underline' },
});
