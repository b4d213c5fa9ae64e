import { StyleSheet, View } from 'react-native';
import { colour } from '../theme/theme.ts';
import { AppImage } from './AppImage.tsx';

/** The assistant in her own light: a picture that moves by itself, and rests when the phone asks for less motion. */
export const Orb = ({ size = 200 }: { size?: number }) => (
  <View>
    <View style={[styles.light, { inset: -size * 0.45, bottom: -size * 0.25 }]} />
    <AppImage source="splash.svg" fit="contain" style={[styles.figure, { width: size, height: size }]} />
  </View>
);

const styles = StyleSheet.create({
  light: {
    position: 'absolute',
    backgroundImage: `radial-gradient(closest-side, ${colour.light}, ${colour.faintLight} 50%, transparent)`,
  },
  figure: { backgroundColor: 'transparent', overflow: 'visible' },
});
