import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, elevation, glyphOnFill, onPicture, radius, space } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { AppImage } from './AppImage.tsx';
import { FACE } from './Portrait.tsx';

interface Props {
  /** Address of the picture. */
  picture: string | null;
  /** Text below, shown if there is no picture. */
  invitation: string;
  onSelect: () => void;
  onRemove: () => void;
}

/** A profile picture that the user can choose, change and remove. */
export function ProfilePicture({ picture, invitation, onSelect, onRemove }: Props) {
  const hint = t(picture ? 'Tap to change picture' : invitation);
  return (
    <View style={styles.place}>
      <View>
        <Press aria-label={hint} onPress={onSelect} style={{ borderRadius: radius.full }}>
          <View style={styles.circle}>
            {picture ? (
              <AppImage source={picture} focus={FACE} side={SIZE * 2} style={styles.picture} />
            ) : (
              <Icon name="ph:user-fill" size={72} color={colour.muted} />
            )}
          </View>
          <View style={[styles.badge, glyphOnFill]}>
            <Icon name="ph:camera-fill" size={20} />
          </View>
        </Press>
        {picture ? (
          <IconButton
            hasBackground
            icon="ph:x"
            label={t('Remove')}
            size={16}
            touchMargin={7}
            onPress={onRemove}
            style={styles.remove}
          />
        ) : null}
      </View>
      <Text as="note" aria-hidden style={onPicture}>
        {hint}
      </Text>
    </View>
  );
}

const SIZE = 140;
const ring = { borderColor: colour.text, borderRadius: radius.full } as const;

const styles = StyleSheet.create({
  place: { alignItems: 'center', gap: space.m },
  circle: {
    ...ring,
    width: SIZE,
    height: SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 3,
    backgroundColor: colour.glass,
    overflow: 'hidden',
    ...elevation.card,
  },
  picture: { width: '100%', height: '100%' },
  badge: {
    ...ring,
    position: 'absolute',
    right: 0,
    bottom: 0,
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 3,
    backgroundColor: colour.primary,
  },
  remove: { position: 'absolute', top: 2, right: 2, width: 30, height: 30 },
});
