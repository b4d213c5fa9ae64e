import { StyleSheet, View } from 'react-native';
import { shade } from '../theme/theme.ts';

/** The dark layer between a picture and the text on it. */
export const Cover = ({ opacity = 0.9 }: { opacity?: number }) => (
  <View style={[StyleSheet.absoluteFill, { backgroundColor: shade(opacity) }]} pointerEvents="none" />
);
