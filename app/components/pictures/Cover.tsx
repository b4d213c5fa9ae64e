import { StyleSheet, View } from 'react-native';

/** The dark layer between a picture and the text on it. */
export const Cover = ({ opacity = 0.9 }: { opacity?: number }) => (
  <View style={[StyleSheet.absoluteFill, { backgroundColor: `rgba(0, 0, 0, ${opacity})` }]} pointerEvents="none" />
);
