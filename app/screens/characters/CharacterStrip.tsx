import { useLayoutEffect, useRef } from 'react';
import { type ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { IconButton } from '../../components/controls/IconButton.tsx';
import { Strip } from '../../components/layout/Strip.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { colour } from '../../components/theme/theme.ts';
import type { Character } from '../../models/characters/Character.ts';
import { CharacterBox } from './CharacterBox.tsx';
import { growCards } from './growCards.web.ts';

/** From one card to the next, and a card's width, before they grow with the window. */
const STEP = 165;
const CARD = 160;

/** On a turned phone. */
const SMALLEST = 0.75;

interface Props {
  characters: readonly Character[];
  /** The one in the middle has changed. */
  onCentre: (index: number) => void;
  onSelect: (character: Character) => void;
  onAdd: () => void;
}

/** Large cards side by side; the one in the middle stands tallest. */
export function CharacterStrip({ characters, onCentre, onSelect, onAdd }: Props) {
  const { t } = useTranslation();
  const { width, height } = useWindowDimensions();
  const scale = Math.min(Math.max((height - 240) / 450, SMALLEST), 1.5);
  const step = Math.round(STEP * scale);
  const edge = (width - step) / 2;
  const strip = useRef<ScrollView>(null);

  const grow = () => growCards(strip.current as unknown as HTMLElement, step, scale);
  useLayoutEffect(grow);
  const scroll = (x: number) => {
    grow();
    onCentre(Math.min(Math.max(Math.round(x / step), 0), characters.length - 1));
  };
  return (
    <Strip
      ref={strip}
      scrollEventThrottle={16}
      onScroll={(event) => scroll(event.nativeEvent.contentOffset.x)}
      style={[styles.strip, { height: 300 * scale }]}
      contentContainerStyle={styles.row}
    >
      <View style={[styles.edge, { width: edge }]}>
        <IconButton
          icon="ph:plus-bold"
          label={t('Create a character')}
          size={28}
          color={colour.primary}
          backed
          onPress={onAdd}
          style={styles.add}
        />
      </View>
      {characters.map((character) => (
        <View key={character.id} style={[styles.place, { width: step }]}>
          <CharacterBox data={character} width={CARD * scale} onSelect={onSelect} />
        </View>
      ))}
      <View style={{ width: edge }} />
    </Strip>
  );
}

const styles = StyleSheet.create({
  strip: { scrollSnapType: 'x mandatory' } as object,
  row: { alignItems: 'center' },
  edge: { alignItems: 'center' },
  add: { width: 56, height: 56 },
  place: { alignItems: 'center', scrollSnapAlign: 'center', scrollSnapStop: 'always' } as object,
});
