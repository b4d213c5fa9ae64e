/*
 * Draws a character as a picture with the name and, unless the card is small, a short description
 * and some tags. The text is prepared first, in a different order for the user's own characters
 * and for others, and its presence also decides how the poster is laid out. Because of memo, an
 * unchanged card is skipped only if the character, persona and style objects keep their identity.
 */
import { memo } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Text } from '../../../design/Text.tsx';
import { colour, onPicture, radius, shine } from '../../../design/theme.ts';
import { Poster } from '../../components/pictures/Poster.tsx';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import { t } from '../../i18n/translation.ts';
import type { Character } from '../../models/characters/Character.ts';
import type { Persona } from '../../models/User.ts';
import { insertNames } from '../../services/characters/list/insertNames.ts';
import { truncate } from '../../services/utils/text.ts';

interface Props {
  character: Character;
  user: Persona;
  /** Shows only the name. */
  small?: boolean;
  style?: StyleProp<ViewStyle>;
}

const ABOUT_LENGTH = 50;

/** A character in a grid. */
export const CharacterCard = memo(function CharacterCard({ character, user, small, style }: Props) {
  // For the user's own characters the names are inserted before the cut, so the limit applies to
  // the finished text. For others the cut comes first, as t gets the shortened text with its
  // placeholders still in it. Names go in after the translation, so the result can be longer than
  // ABOUT_LENGTH.
  const { name, description, tags } = character.charCard.data;
  // The user's own texts must not be translated.
  const about =
    character.type === 'user'
      ? truncate(insertNames(description, character, user), ABOUT_LENGTH)
      : insertNames(t(truncate(description, ABOUT_LENGTH)), character, user);
  // An empty description gives neither a text nor a wordy poster. At most four tags are shown, and
  // their index is the key, so a repeated tag does no harm.
  return (
    <Poster source={character.imageName} style={style} wordy={!small && Boolean(about)}>
      <Text as={small ? 'strong' : 'label'} boxed numberOfLines={2} style={[onPicture, small && shortName]}>
        {truncate(name, 100)}
      </Text>
      {about && !small ? (
        <Text as="small" boxed numberOfLines={2} style={styles.about}>
          {about}
        </Text>
      ) : null}
      {small || !tags?.length ? null : (
        <View style={styles.tags}>
          {tags.slice(0, 4).map((tag, index) => (
            <View key={index} style={styles.tag}>
              <LocalisedText as="small" boxed numberOfLines={1} style={styles.tagText}>
                {tag}
              </LocalisedText>
            </View>
          ))}
        </View>
      )}
    </Poster>
  );
});

/** Words that are too long end with "…". */
export const shortName = { overflowWrap: 'normal' } as const;

const styles = StyleSheet.create({
  about: { color: colour.secondaryText },
  tags: { flexDirection: 'row', flexWrap: 'wrap', gap: 4, marginTop: 4 },
  tag: {
    maxWidth: '100%',
    paddingHorizontal: 7,
    paddingVertical: 1,
    borderRadius: radius.full,
    backgroundColor: shine(0.18),
  },
  tagText: { color: colour.text, fontSize: 11 },
});
