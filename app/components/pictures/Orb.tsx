import { StyleSheet, View } from 'react-native';
import { colour } from '../../../design/theme.ts';
import { AppImage } from './AppImage.tsx';

/** The animated picture of the assistant. It is still if the device requests reduced motion. */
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
