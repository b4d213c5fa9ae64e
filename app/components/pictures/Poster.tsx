import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { colour, elevation, foot, radius, shade, space } from '../../../design/theme.ts';
import { AppImage } from './AppImage.tsx';
import { Gradient } from './Gradient.tsx';

interface Props {
  source: string | null | undefined;
  /** Must set the size. */
  style?: StyleProp<ViewStyle>;
  /** For several lines of text: moves the picture up, so that the text doesn't cover the face. */
  wordy?: boolean;
  /** Text at the bottom of the picture. */
  children?: ReactNode;
}

/** A card with a picture that fills it, and text on its dark bottom. */
export const Poster = ({ source, style, wordy, children }: Props) => (
  <View style={[styles.poster, style]}>
    <AppImage
      source={source}
      side={SIDE}
      fallback="default_character_img.jpg"
      style={[styles.picture, wordy && styles.lifted]}
    />
    {children ? (
      <>
        <Gradient colors={wordy ? DEEP : SHADE} style={styles.shade} />
        <View style={styles.words}>{children}</View>
      </>
    ) : null}
    <View style={styles.edge} />
  </View>
);

/** Resolution for half the width of a phone. */
const SIDE = 640;

const SHADE = [`${shade(0)} 30%`, `${shade(0.5)} 66%`, shade(0.8)];
const DEEP = [foot(0), `${foot(0.62)} 34%`, `${foot(0.9)} 60%`, `${foot(1)} 74%`];

const styles = StyleSheet.create({
  poster: {
    justifyContent: 'flex-end',
    borderRadius: radius.l,
    backgroundColor: foot(1),
    overflow: 'hidden',
    ...elevation.card,
  },
  picture: { ...StyleSheet.absoluteFill },
  lifted: { bottom: '20%' },
  shade: { position: 'absolute', left: 0, right: 0, bottom: 0, height: '70%' },
  words: { gap: 2, padding: space.m },
  // A separate element, because the picture would cover a border.
  edge: { ...StyleSheet.absoluteFill, borderRadius: radius.l, borderWidth: 1, borderColor: colour.hairline },
});
