import { StyleSheet, View } from 'react-native';
import { motion, shade } from '../theme/theme.ts';

/** The dark layer between a picture and the text on it. */
export const Cover = ({ opacity = 0.9 }: { opacity?: number }) => (
  <View style={[styles.cover, { backgroundColor: shade(opacity) }]} pointerEvents="none" />
);

const styles = StyleSheet.create({
  cover: {
    ...StyleSheet.absoluteFill,
    transitionProperty: 'background-color',
    transitionDuration: `${motion.move}ms`,
  },
});
