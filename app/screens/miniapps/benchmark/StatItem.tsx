import { StyleSheet, View } from 'react-native';
import { Text } from '../../../../design/Text.tsx';
import { colour, textScale } from '../../../../design/theme.ts';

export interface Stat {
  label: string;
  value: string;
  large?: boolean;
  /** Length of the bar from 0 to 1. Without it there is no bar. */
  share?: number;
}

/** A label and its value. Speeds also have a bar, to compare the cards. */
export const StatItem = ({ label, value, large, share }: Stat) => (
  <View style={styles.stat}>
    <Text as="small">{label}</Text>
    <Text as={large ? 'title' : 'strong'}>{value}</Text>
    {share === undefined ? null : (
      <View style={styles.track}>
        <View style={[styles.bar, share === 1 && styles.best, { width: `${share * 100}%` }]} />
      </View>
    )}
  </View>
);

const styles = StyleSheet.create({
  stat: { flexGrow: 1, flexBasis: 90 * textScale },
  track: { height: 6, marginTop: 4, borderRadius: 3, backgroundColor: colour.raised, overflow: 'hidden' },
  bar: { height: 6, borderRadius: 3, backgroundColor: colour.primary },
  best: { backgroundColor: colour.good },
});
