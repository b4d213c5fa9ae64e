/*
 * Draws the fixed backdrop in layers: the sky picture, a dark gradient over it and, once there is
 * a moon, a glow on top. The entrance animations start only when the moon appears.
 */
import { StyleSheet, View } from 'react-native';
import { colour, shade } from '../../../../design/theme.ts';
import { AppImage } from '../../../components/pictures/AppImage.tsx';
import { Gradient } from '../../../components/pictures/Gradient.tsx';
import { moonrise } from './moonrise.ts';

/** The background of all pages. It is darker behind the texts, and has a glow for the moon. */
export const HoroscopeSky = ({ hasMoon }: { hasMoon: boolean }) => (
  <View style={styles.frame}>
    <AppImage
      source="apps/horoscopes/sky.jpg"
      style={[StyleSheet.absoluteFill, hasMoon && moonrise({ transform: [{ translateY: -300 }] })]}
    />
    <Gradient colors={DUSK} style={StyleSheet.absoluteFill} />
    {hasMoon ? <View style={[styles.light, moonrise({ opacity: 0 })]} /> : null}
  </View>
);

/**
 * The outer colours have no position, so a CSS gradient puts them at 0% and 100%.
 */
const DUSK = [shade(0.35), `${shade(0.1)} 25%`, `${shade(0.5)} 50%`, shade(0.7)];

/**
 * The glow fades out 220 from its centre, half its width, so its square edges stay invisible.
 */
const styles = StyleSheet.create({
  frame: { ...StyleSheet.absoluteFill, overflow: 'hidden', pointerEvents: 'none' },
  light: {
    position: 'absolute',
    top: -46,
    alignSelf: 'center',
    width: 440,
    height: 440,
    backgroundImage: `radial-gradient(closest-side, ${colour.moonlight}, transparent)`,
  },
});
