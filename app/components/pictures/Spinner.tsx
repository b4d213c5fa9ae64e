import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { DelayedRender } from '../layout/DelayedRender.tsx';
import { colour, space } from '../theme/theme.ts';

interface Props {
  size?: number;
  label?: string;
  /** In the middle of a place that has nothing else yet. */
  fills?: boolean;
}

/** Where content is on its way: nothing for the first 200 ms, then a spinner. 36 for a screen, 20 under a list. */
export const Spinner = ({ size = 36, label = 'Loading', fills }: Props) => (
  <DelayedRender delay={200}>
    <View style={[styles.place, fills && styles.middle]}>
      <ActivityIndicator size={size} color={colour.primary} aria-label={label} />
    </View>
  </DelayedRender>
);

const styles = StyleSheet.create({
  place: { padding: space.l, alignItems: 'center' },
  middle: { flex: 1, justifyContent: 'center' },
});
