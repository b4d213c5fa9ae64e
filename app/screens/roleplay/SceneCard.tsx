/*
 * Draws one scene as a card with a picture, a title and a shortened description. Whether the own
 * property is given decides between two forms: the user's scenes get a foot with faces and buttons
 * to delete, edit and start, while templates get a single edit button in the corner and translated
 * texts. The card keeps no state; selection and all actions come from the parent.
 */
import { StyleSheet, View } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, elevation, radius, roomForText, space } from '../../../design/theme.ts';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import { t } from '../../i18n/translation.ts';
import { truncate } from '../../services/utils/text.ts';

interface Props {
  /**
   * For a template this is also a translation key; for an own scene it is shown as the user wrote
   * it.
   */
  name: string;
  description: string;
  /**
   * Null makes the card fall back to the default roleplay picture.
   */
  image: string | null;
  selected: boolean;
  onSelect: () => void;
  onEdit: () => void;
  /** Actions and pictures for the user's own scenes. */
  own?: {
    /**
     * Shown as a number of its own, because the faces below may be fewer: they are cut off at
     * MAX_FACES.
     */
    characters: number;
    /** Pictures of the participants. */
    faces: readonly string[];
    onDelete: () => void;
    onStart: () => void;
  };
}

/** Maximum number, because the space is limited. */
const MAX_FACES = 6;
/**
 * Longest description passed on to the card, as counted by truncate, so that one long text does
 * not push the other scenes away.
 */
const SHOWN = 200;

/** A scene in the list. A press selects it. */
export function SceneCard({ name, description, image, selected, onSelect, onEdit, own }: Props) {
  // The user's own names must not go through t(), where a name that happens to equal a key would
  // be replaced by its translation. The title is also part of each button's label, so that a
  // screen reader can tell the cards apart.
  const title = own ? name : t(name);
  const quiet = { size: 20, color: colour.muted };
  // The buttons are siblings of the large press area and not its children, so pressing one of them
  // does not select the scene as well. The row of faces is hidden from screen readers, as it is
  // mere decoration there.
  return (
    <View role="group" aria-label={title} style={[styles.card, selected && styles.selected]}>
      <Press aria-pressed={selected} onPress={onSelect} style={styles.main}>
        <AppImage source={image} side={168} fallback="default_roleplay_img.jpg" style={styles.picture} />
        <View style={styles.words}>
          <Text as="label" style={!own && styles.besideButton}>
            {title}
          </Text>
          {own ? <Text as="small">{`${t('Characters:')} ${own.characters}`}</Text> : null}
          <Text as="small" style={styles.description}>
            {own ? truncate(description, SHOWN) : t(truncate(description, SHOWN))}
          </Text>
        </View>
      </Press>
      {own ? (
        <View style={styles.foot}>
          <View aria-hidden style={styles.faces}>
            {own.faces.slice(0, MAX_FACES).map((face, at) => (
              <AppImage key={at} source={face} side={56} style={styles.face} />
            ))}
          </View>
          <IconButton icon="ph:trash" label={`${t('Delete')} ${title}`} {...quiet} onPress={own.onDelete} />
          <IconButton icon="ph:pencil-simple" label={`${t('Edit')} ${title}`} {...quiet} onPress={onEdit} />
          <IconButton
            icon="ph:arrow-right-bold"
            label={`${t('Start')} ${title}`}
            size={20}
            color={colour.primary}
            onPress={own.onStart}
            style={styles.start}
          />
        </View>
      ) : (
        <IconButton
          icon="ph:pencil-simple"
          label={`${t('Edit')} ${title}`}
          size={20}
          color={colour.primary}
          onPress={onEdit}
          style={styles.edit}
        />
      )}
    </View>
  );
}

/**
 * Selection changes the border's colour but not its width, so the card keeps its size. A face is
 * 28 wide and overlaps the next by 6, so six of them take 5 × 22 + 28 = 138. The corner button of
 * a template lies over the card, and the title's right margin of 40 keeps the text from running
 * under it.
 */
const styles = StyleSheet.create({
  card: {
    borderRadius: radius.l,
    borderWidth: 1.5,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
    ...elevation.card,
  },
  selected: { borderColor: colour.text },
  main: { flexDirection: 'row', flexWrap: 'wrap', gap: 14, padding: space.m, borderRadius: radius.l },
  picture: { width: 84, height: 84, borderRadius: radius.m },
  words: { ...roomForText(), gap: 2 },
  besideButton: { marginRight: 40 },
  description: { marginTop: 3, fontWeight: '500', color: colour.secondaryText },
  foot: {
    flexDirection: 'row',
    alignItems: 'center',
    paddingLeft: space.m,
    paddingRight: space.s,
    paddingBottom: space.s,
  },
  faces: { flex: 1, alignSelf: 'flex-start', flexDirection: 'row', marginTop: -6 },
  face: { width: 28, height: 28, marginRight: -6, borderRadius: 14, borderWidth: 2, borderColor: colour.night },
  start: { marginLeft: space.xs, backgroundColor: colour.tint },
  edit: { position: 'absolute', top: 0, right: 0 },
});
