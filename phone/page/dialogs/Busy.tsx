import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { colour, float, radius, space, type } from './dialogTheme.ts';

/** The white card over a busy phone. */
export function Busy({ text }: { text: string }) {
  return (
    <View style={styles.cover}>
      <View style={styles.card} role="status">
        <ActivityIndicator color={colour.primary} />
        <Text style={[type.strong, styles.text]}>{text}</Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  cover: {
    position: 'fixed',
    inset: 0,
    zIndex: 10_000,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(0, 0, 0, 0.5)',
  } as object,
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    maxWidth: '80%',
    padding: space.xl,
    borderRadius: radius.l,
    backgroundColor: '#ffffff',
    ...float,
  },
  text: { flexShrink: 1, color: colour.background },
});
