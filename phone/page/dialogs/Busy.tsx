import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Text } from '../../../design/Text.tsx';
import { colour, elevation, radius, shade, space } from '../../../design/theme.ts';
import { Layer } from './Layer.tsx';

/** Shown over the app while the phone is busy. */
export function Busy({ text }: { text: string }) {
  return (
    <Layer>
      <View style={styles.cover}>
        <View style={styles.card} role="status">
          <ActivityIndicator color={colour.primary} />
          <Text as="strong" style={styles.text}>
            {text}
          </Text>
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
    backgroundColor: shade(0.5),
  },
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    maxWidth: '80%',
    padding: space.xl,
    borderRadius: radius.l,
    backgroundColor: colour.text,
    ...elevation.float,
  },
  text: { flexShrink: 1, color: colour.background },
});
