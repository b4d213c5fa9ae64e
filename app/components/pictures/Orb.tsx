import { StyleSheet, View } from 'react-native';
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
    backgroundImage:
      'radial-gradient(closest-side, rgba(71, 166, 255, 0.42), rgba(71, 166, 255, 0.14) 50%, transparent)',
  } as object,
  figure: { backgroundColor: 'transparent', overflow: 'visible' },
});
