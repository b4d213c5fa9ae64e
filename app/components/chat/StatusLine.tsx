import { StyleSheet, View } from 'react-native';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';

/** A status text above the message field. It has its own background, because there may be messages behind it. */
export const StatusLine = ({ children }: { children: string | null }) => (
  <View role="status" style={styles.place}>
    {children ? (
      <Text as="note" style={styles.words}>
        {children}
      </Text>
    ) : null}
  </View>
);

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
