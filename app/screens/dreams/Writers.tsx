/*
 * Draws a wrapping grid of character faces, each with a small plus or minus in the corner. One
 * flag sets the look and the spoken action for the whole grid, so a caller that shows allowed and
 * other characters renders it twice. A press reports the id and changes nothing here; the faces
 * move when the caller passes new lists.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, space } from '../../../design/theme.ts';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import { FACE } from '../../components/pictures/Portrait.tsx';
import { t } from '../../i18n/translation.ts';
import type { Character } from '../../models/characters/Character.ts';
import { getFirstName } from '../../services/utils/text.ts';

interface Props {
  characters: readonly Character[];
  /** The characters may write, and a press forbids it. */
  allowed?: boolean;
  /**
   * Gets the id alone. Whether that means adding or removing is for the caller to know.
   */
  onPress: (id: string) => void;
}

/** Characters with a mark that shows what a press does. */
export function Writers({ characters, allowed, onPress }: Props) {
  // The spoken label has the full name and the action, as the visible text is cut to the first
  // name and the mark is just an icon.
  return (
    <View style={styles.row}>
      {characters.map(({ id, imageName, charCard }) => (
        <Press
          key={id}
          aria-label={`${charCard.data.name}: ${t(allowed ? 'Remove' : 'Add')}`}
          onPress={() => onPress(id)}
          style={styles.character}
        >
          <AppImage
            source={imageName}
            fallback="default_character_img.jpg"
            focus={FACE}
            style={[styles.picture, allowed && styles.allowed]}
          />
          <View style={[styles.mark, allowed ? styles.remove : styles.add]}>
            <Icon name={allowed ? 'ph:minus-bold' : 'ph:plus-bold'} size={12} />
          </View>
          <Text as="small" boxed numberOfLines={1} style={styles.name}>
            {getFirstName(charCard.data.name)}
          </Text>
        </Press>
      ))}
    </View>
  );
}

// Five fit into a row.
const SIZE = 64;

/**
 * The picture has a transparent border of 2, so the gold one for allowed characters does not
 * change its size. The mark is placed 5 outside the top right corner, and its border in the
 * background colour sets it apart from the picture.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: space.m },
  character: { width: SIZE, alignItems: 'center', gap: space.xs },
  picture: { width: SIZE, height: SIZE, borderRadius: 14, borderWidth: 2, borderColor: 'transparent' },
  allowed: { borderColor: colour.gold },
  mark: {
    position: 'absolute',
    top: -5,
    right: -5,
    width: 24,
    height: 24,
    borderRadius: 12,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: colour.background,
  },
  add: { backgroundColor: colour.mine },
  remove: { backgroundColor: colour.dangerFill },
  name: { color: colour.text, textAlign: 'center' },
});
