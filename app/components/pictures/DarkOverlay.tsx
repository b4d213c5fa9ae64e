import { StyleSheet, View } from 'react-native';
import { motion, shade } from '../../../design/theme.ts';

/** A dark layer between a picture and the text on it. */
export const DarkOverlay = ({ opacity = 0.9 }: { opacity?: number }) => (
  <View style={[styles.cover, { backgroundColor: shade(opacity) }]} pointerEvents="none" />
);

const styles = StyleSheet.create({
  cover: {
    ...StyleSheet.absoluteFill,
    transitionProperty: 'background-color',
    transitionDuration: `${motion.move}ms`,
  },
});
