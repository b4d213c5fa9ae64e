import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { colour, space } from '../../../design/theme.ts';
import { DelayedRender } from '../layout/DelayedRender.tsx';

interface Props {
  size?: number;
  label?: string;
  /** Centres it in an empty parent. */
  fills?: boolean;
}

/** Shown while content is loading, after a delay of 200 ms. Use size 36 for a screen, and 20 below a list. */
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
