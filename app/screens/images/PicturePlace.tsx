/*
 * Renders a pressable frame of a given height that fills with one of three things, and leaves the
 * picking of a picture to the owner through onPress.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import { t } from '../../i18n/translation.ts';

interface Props {
  /**
   * Null shows the icon with the words, and so does an empty string, because the value is only
   * tested for truth.
   */
  picture: string | null;
  height: number;
  /** Shown while there is no picture. */
  waiting?: ReactNode;
  onPress: () => void;
}

/** Shows the selected picture. A press selects another one. */
export function PicturePlace({ picture, height, waiting, onPress }: Props) {
  // Waiting content is tested first, so it also covers a picture that is already set. The whole
  // frame stays pressable in each of the three cases.
  return (
    <Press aria-label={t('Choose an image')} onPress={onPress} style={[styles.place, { height }]}>
      {waiting ? (
        <View style={styles.middle}>{waiting}</View>
      ) : picture ? (
        <AppImage source={picture} fit="contain" style={styles.picture} />
      ) : (
        <View style={styles.middle}>
          <Icon name="ph:image" size={48} color={colour.muted} />
          <Text style={styles.words}>{t('No image selected')}</Text>
        </View>
      )}
    </Press>
  );
}

const styles = StyleSheet.create({
  place: {
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
    overflow: 'hidden',
  },
  picture: { flex: 1, backgroundColor: 'transparent' },
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: space.m },
  words: { color: colour.secondaryText },
});
