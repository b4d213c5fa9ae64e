import { StyleSheet, View } from 'react-native';
import { AppImage } from './AppImage.tsx';

/** Resolution for a blurred picture. */
const SIDE = 160;

/** A strongly blurred picture that fills its parent. */
export const Glow = ({ source }: { source: string }) => (
  <View style={styles.frame}>
    <AppImage source={source} side={SIDE} style={styles.picture} />
  </View>
);

const styles = StyleSheet.create({
  frame: { ...StyleSheet.absoluteFill, overflow: 'hidden', pointerEvents: 'none' },
  // The blurred edges are transparent, so they are outside the parent.
  picture: { position: 'absolute', inset: -60, backgroundColor: 'transparent', filter: 'blur(40px)' },
});
