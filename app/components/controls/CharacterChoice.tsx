import { StyleSheet } from 'react-native';
import { Press } from '../../../design/Press.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import type { Character } from '../../models/characters/Character.ts';
import { HorizontalScroller } from '../layout/HorizontalScroller.tsx';
import { AppImage } from '../pictures/AppImage.tsx';

interface Props {
  /** Label for screen readers. */
  label: string;
  characters: readonly Character[];
  chosen?: string | null;
  onChoose: (id: string) => void;
}

const SIZE = 60;

/** Selects one character from a horizontal list. The selected one has a golden frame. */
export const CharacterChoice = ({ label, characters, chosen, onChoose }: Props) => (
  <HorizontalScroller role="radiogroup" aria-label={label} style={styles.strip} contentContainerStyle={styles.row}>
    {characters.map(({ id, imageName, charCard }) => (
      <Press
        key={id}
        role="radio"
        aria-checked={id === chosen}
        aria-label={charCard.data.name}
        onPress={() => onChoose(id)}
        style={[styles.frame, id === chosen && styles.gold]}
      >
        <AppImage source={imageName} fallback="default_character_img.jpg" style={styles.picture} />
      </Press>
    ))}
  </HorizontalScroller>
);

const styles = StyleSheet.create({
  strip: { marginHorizontal: -space.xl },
  row: { gap: 6, paddingHorizontal: space.xl - 4 },
  frame: { padding: 2.5, borderRadius: radius.l, borderWidth: 2.5, borderColor: 'transparent' },
  gold: { borderColor: colour.gold },
  picture: { width: SIZE, height: SIZE, borderRadius: 15 },
});
