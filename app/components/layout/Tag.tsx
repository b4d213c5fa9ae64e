import { StyleSheet, View } from 'react-native';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, shine } from '../../../design/theme.ts';

interface Props {
  children: string;
  /** The tag is in a box of fixed size. See `Text`. */
  boxed?: boolean;
}

export const Tag = ({ children, boxed }: Props) => (
  <View style={styles.tag}>
    <Text as="small" boxed={boxed} style={styles.text}>
      {children}
    </Text>
  </View>
);

const styles = StyleSheet.create({
  tag: {
    paddingVertical: 3,
    paddingHorizontal: 10,
    borderRadius: radius.full,
    backgroundColor: shine(0.14),
  },
  text: { color: colour.secondaryText },
});
