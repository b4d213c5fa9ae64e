import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour } from '../../../design/theme.ts';
import type { Character } from '../../models/characters/Character.ts';
import { shortNameAmong } from '../../services/utils/text.ts';
import { AppImage } from '../pictures/AppImage.tsx';
import { FACE } from '../pictures/Portrait.tsx';

interface Props {
  chars: readonly Character[];
  /** Allows several characters. */
  multiple?: boolean;
  /** Ids of the initial selection. Later changes are ignored. */
  initiallySelected?: readonly string[];
  /** Called with all selected ids after each change. */
  onSelect: (ids: string[]) => void;
}

/** Selects characters by their pictures. */
export function SelectCharacters({ chars, multiple, initiallySelected = [], onSelect }: Props) {
  const [chosen, setChosen] = useState<readonly string[]>(initiallySelected);
  const names = chars.map(({ charCard }) => charCard.data.name);
  const press = (id: string) => {
    const others = chosen.filter((other) => other !== id);
    const now = !multiple ? [id] : others.length < chosen.length ? others : [...chosen, id];
    setChosen(now);
    onSelect(now);
  };
  return (
    <View style={styles.row} role={multiple ? 'group' : 'radiogroup'}>
      {chars.map(({ id, charCard, imageName }) => {
        const isChosen = chosen.includes(id);
        return (
          <Press
            key={id}
            role={multiple ? 'checkbox' : 'radio'}
            aria-checked={isChosen}
            aria-label={charCard.data.name}
            onPress={() => press(id)}
            style={styles.character}
          >
            <Text as="small" boxed numberOfLines={1} style={styles.name}>
              {shortNameAmong(charCard.data.name, names)}
            </Text>
            <AppImage
              source={imageName}
              fallback="default_character_img.jpg"
              focus={FACE}
              style={[styles.picture, isChosen && styles.chosen]}
            />
          </Press>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  // Aligns the last row with the columns above.
  row: {
    display: 'grid',
    gridTemplateColumns: 'repeat(auto-fill, minmax(74px, 1fr))',
    justifyItems: 'center',
    gap: 10,
  } as object,
  character: { width: 74, alignItems: 'center', gap: 4 },
  name: { fontSize: 10, color: colour.text, textAlign: 'center' },
  picture: { width: 70, height: 70, borderRadius: 14, borderWidth: 2, borderColor: colour.text },
  chosen: { borderColor: colour.gold },
});
