import { useLayoutEffect, useRef } from 'react';
import { type ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { colour } from '../../../design/theme.ts';
import { HorizontalScroller } from '../../components/layout/HorizontalScroller.tsx';
import { t } from '../../i18n/translation.ts';
import type { Character } from '../../models/characters/Character.ts';
import { CharacterBox } from './CharacterBox.tsx';
import { growCards } from './growCards.web.ts';

/** Distance between two cards, and width of a card. Both are scaled with the window. */
const STEP = 165;
const CARD = 160;

/** Minimum scale, for phones in landscape mode. */
const MIN_SCALE = 0.75;

interface Props {
  characters: readonly Character[];
  /** Called when another card is in the middle. */
  onCentre: (index: number) => void;
  onSelect: (character: Character) => void;
  onAdd: () => void;
}

/** A horizontal list of large cards. The one in the middle is the highest. */
export function CharacterStrip({ characters, onCentre, onSelect, onAdd }: Props) {
  const { width, height } = useWindowDimensions();
  const scale = Math.min(Math.max((height - 240) / 450, MIN_SCALE), 1.5);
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
    <HorizontalScroller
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
          hasBackground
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
    </HorizontalScroller>
  );
}

const styles = StyleSheet.create({
  strip: { scrollSnapType: 'x mandatory' } as object,
  row: { alignItems: 'center' },
  edge: { alignItems: 'center' },
  add: { width: 56, height: 56 },
  place: { alignItems: 'center', scrollSnapAlign: 'center', scrollSnapStop: 'always' } as object,
});
