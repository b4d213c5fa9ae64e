import { StyleSheet, View } from 'react-native';
import { AppImage } from './AppImage.tsx';

/** Enough of a picture that is blurred. */
const SIDE = 160;

/** A picture's own light, without its lines: fills what it stands in. */
export const Glow = ({ source }: { source: string }) => (
  <View style={styles.frame}>
    <AppImage source={source} side={SIDE} style={styles.picture} />
  </View>
);

const styles = StyleSheet.create({
  frame: { ...StyleSheet.absoluteFill, overflow: 'hidden', pointerEvents: 'none' },
  // The blur makes its edges transparent: they stay outside.
  picture: { position: 'absolute', inset: -60, backgroundColor: 'transparent', filter: 'blur(40px)' },
});
