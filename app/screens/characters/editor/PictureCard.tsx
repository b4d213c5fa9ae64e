/*
 * Draws a titled card for a background picture, with buttons to add, change or remove it. The card
 * holds no state: whether source is set decides between preview and placeholder, between "Change"
 * and "Add", and whether Remove appears. Choosing and removing are left to the parent, which
 * passes the new source back.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../../design/Icon.tsx';
import { Press } from '../../../../design/Press.tsx';
import { Text } from '../../../../design/Text.tsx';
import { colour, elevation, radius, roomForText, space } from '../../../../design/theme.ts';
import { t } from '../../../i18n/translation.ts';
import { PictureOrVideo } from './PictureOrVideo.tsx';
import { SmallButton } from './SmallButton.tsx';

interface Props {
  /**
   * Also completes the spoken label of the preview, so it should make sense when read out alone.
   */
  title: string;
  subtitle: string;
  /**
   * May be a picture or a video. Null gives the placeholder, and so does an empty string, since
   * the test is for truthiness.
   */
  source: string | null;
  /**
   * Called from both the preview and the first button, so it has to handle adding as well as
   * changing.
   */
  onPress: () => void;
  /**
   * Reachable only while there is a source.
   */
  onRemove: () => void;
}

/** A background picture in portrait format. Two cards fit into a row. */
export function PictureCard({ title, subtitle, source, onPress, onRemove }: Props) {
  // The symbol follows the preview inside the press area, so it is drawn on top of it in both
  // cases.
  return (
    <View style={styles.card}>
      <Press aria-label={t('{{picture}}: preview', { picture: title })} onPress={onPress} style={styles.picture}>
        {source ? (
          <PictureOrVideo source={source} side={SIDE} />
        ) : (
          <View style={styles.empty}>
            <Icon name="ph:plus" size={26} color={colour.primary} />
            <Text as="strong" boxed style={styles.blue}>
              {t('Add Image')}
            </Text>
          </View>
        )}
        <View style={styles.symbol}>
          <Icon name="ph:image" size={18} />
        </View>
      </Press>
      <View style={styles.words}>
        <Text as="strong">{title}</Text>
        <Text as="small" style={styles.subtitle}>
          {subtitle}
        </Text>
      </View>
      <View style={styles.buttons}>
        <SmallButton onPress={onPress}>{t(source ? 'Change' : 'Add')}</SmallButton>
        {source ? (
          <SmallButton danger onPress={onRemove}>
            {t('Remove')}
          </SmallButton>
        ) : null}
      </View>
    </View>
  );
}

/** Resolution for half the width of a phone. */
const SIDE = 640;

/**
 * The words take up spare height, which pushes the buttons to the bottom. Two cards stretched to
 * the same height thus keep their buttons level even if one subtitle needs more lines. Clipping
 * keeps the picture inside the rounded corners.
 */
const styles = StyleSheet.create({
  card: {
    ...roomForText(2 * space.m),
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
    overflow: 'hidden',
    ...elevation.card,
  },
  picture: { height: 310 },
  empty: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 6, backgroundColor: colour.tint },
  blue: { color: colour.primary },
  symbol: {
    position: 'absolute',
    top: 10,
    left: 10,
    width: 34,
    height: 34,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.full,
    backgroundColor: colour.glass,
  },
  words: { flexGrow: 1, gap: 1, paddingHorizontal: space.m, paddingTop: 10 },
  subtitle: { fontWeight: '400', color: colour.secondaryText },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: space.s, padding: 10 },
});
