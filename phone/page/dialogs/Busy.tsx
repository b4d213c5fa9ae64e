import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { colour, float, radius, space, type } from './dialogTheme.ts';
import { Layer } from './Layer.tsx';

/** Shown over the app while the phone is busy. */
export function Busy({ text }: { text: string }) {
  return (
    <Layer>
      <View style={styles.cover}>
        <View style={styles.card} role="status">
          <ActivityIndicator color={colour.primary} />
          <Text style={[type.strong, styles.text]}>{text}</Text>
        </View>
      </View>
    </Layer>
  );
}

const styles = StyleSheet.create({
  cover: {
    ...StyleSheet.absoluteFill,
    pointerEvents: 'auto',
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colour.busyBackdrop,
  },
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    maxWidth: '80%',
    padding: space.xl,
    borderRadius: radius.l,
    backgroundColor: colour.text,
    ...float,
  },
  text: { flexShrink: 1, color: colour.background },
});
