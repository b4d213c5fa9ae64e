/*
 * Draws a character as a picture with its name on top, and reports the whole character when the
 * card is pressed.
 */
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { elevation, onPicture, radius } from '../../../design/theme.ts';
import { Poster } from '../../components/pictures/Poster.tsx';
import type { Character } from '../../models/characters/Character.ts';

interface Props {
  data: Character;
  width: number;
  /**
   * Should keep its identity between renders: memo compares props shallowly, so a new function
   * would draw the card again.
   */
  onSelect: (character: Character) => void;
}

/** A card in `CharacterStrip`, which sets its height, and shows the name of the card in the middle. */
export const CharacterBox = memo(function CharacterBox({ data, width, onSelect }: Props) {
  const { name } = data.charCard.data;
  return (
    <View dataSet={{ card: '' }} style={[styles.card, { width }]}>
      <Press aria-label={name} onPress={() => onSelect(data)} style={styles.fill}>
        <Poster source={data.imageName} style={styles.fill}>
          <Text as="title" boxed numberOfLines={2} style={[onPicture, styles.name]}>
            {name}
          </Text>
        </Poster>
      </Press>
    </View>
  );
});

/**
 * The opacity of the name comes from the CSS variable --name, which an element further up can set
 * without rendering the card again. The double cast is needed because the style type expects a
 * number.
 */
const styles = StyleSheet.create({
  card: { borderRadius: radius.l, ...elevation.float },
  fill: { flex: 1, borderRadius: radius.l },
  name: { textAlign: 'center', paddingBottom: 4, opacity: 'var(--name)' as unknown as number },
});
