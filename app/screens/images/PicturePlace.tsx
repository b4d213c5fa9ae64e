import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Press } from '../../components/controls/Press.tsx';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import { Icon } from '../../components/pictures/Icon.tsx';
import { Text } from '../../components/text/Text.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { colour, radius, space } from '../../components/theme/theme.ts';

interface Props {
  picture: string | null;
  height: number;
  /** In the picture's place while there is none to show. */
  waiting?: ReactNode;
  onPress: () => void;
}

/** Where a chosen picture shows. A press chooses one. */
export function PicturePlace({ picture, height, waiting, onPress }: Props) {
  const { t } = useTranslation();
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
