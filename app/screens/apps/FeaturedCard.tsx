/*
 * Shows a mini-app as a wide picture card with its icon, name and tagline at the bottom. Pressing
 * the card and using the control in its corner are separate actions: the control comes ready-made
 * from the caller and is laid over the pressable area as a sibling, not inside it. The picture,
 * the shade and the text are stacked in that order, so the text stays readable on any thumbnail.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Press } from '../../../design/Press.tsx';
import { colour, elevation, onPicture, radius, shade, space } from '../../../design/theme.ts';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import { Gradient } from '../../components/pictures/Gradient.tsx';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import type { MiniAppDefinition } from '../../models/apps/MiniAppDefinition.ts';

interface Props {
  app: MiniAppDefinition;
  control: ReactNode;
  onPress: () => void;
}

export const FeaturedCard = ({ app, control, onPress }: Props) => (
  <View style={styles.card}>
    <Press onPress={onPress} style={styles.press}>
      <AppImage source={app.thumbnail} style={StyleSheet.absoluteFill} />
      <Gradient colors={[shade(0), `${shade(0.85)} 75%`]} style={styles.shade} />
      <View style={styles.foot}>
        <AppIcon source={app.icon} size={48} />
        <View style={styles.words}>
          <LocalisedText as="label" numberOfLines={2} style={onPicture}>
            {app.name}
          </LocalisedText>
          <LocalisedText as="note" numberOfLines={2} style={onPicture}>
            {app.tagline}
          </LocalisedText>
        </View>
      </View>
    </Press>
    <View style={styles.control}>{control}</View>
  </View>
);

/**
 * The picture is clipped by the inner element, which leaves the shadow on the outer card uncut;
 * both need the same corner radius. The right padding of 56 in the foot keeps long names from
 * running under the control. The shade covers only the lower 120 of the 190 pixels, so the top of
 * the picture keeps its own colours.
 */
const styles = StyleSheet.create({
  card: { width: 300, height: 190, ...elevation.card, borderRadius: radius.l },
  press: {
    flex: 1,
    justifyContent: 'flex-end',
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    overflow: 'hidden',
  },
  shade: { position: 'absolute', left: 0, right: 0, bottom: 0, height: 120 },
  foot: { flexDirection: 'row', alignItems: 'center', gap: space.m, padding: space.m, paddingRight: 56 },
  words: { flex: 1 },
  control: { position: 'absolute', right: space.s, bottom: 14 },
});
