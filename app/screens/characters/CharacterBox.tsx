import { memo, useMemo } from 'react';
import { Animated, StyleSheet } from 'react-native';
import { Press } from '../../components/controls/Press.tsx';
import { Poster } from '../../components/pictures/Poster.tsx';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import { elevation, onPicture, radius } from '../../components/theme/theme.ts';
import type { Character } from '../../models/characters/Character.ts';

const WIDTH = 160;
/** Two cards before the middle, one before it, in it, and so on. */
const HEIGHTS = [70, 160, 250, 160, 70];

interface Props {
  data: Character;
  /** Its place in the strip. */
  index: number;
  /** The place that is in the middle. */
  offset: Animated.Value;
  scale: number;
  onSelect: (character: Character) => void;
}

/** A card that grows towards the middle of the screen, where it says its name. */
export const CharacterBox = memo(function CharacterBox({ data, index, offset, scale, onSelect }: Props) {
  const { name } = data.charCard.data;
  const moving = useMemo(() => {
    const inputRange = [-2, -1, 0, 1, 2].map((away) => index + away);
    return {
      height: offset.interpolate({
        inputRange,
        outputRange: HEIGHTS.map((height) => height * scale),
        extrapolate: 'clamp',
      }),
      opacity: offset.interpolate({ inputRange, outputRange: [0, 0, 1, 0, 0], extrapolate: 'clamp' }),
    };
  }, [index, offset, scale]);
  return (
    <Animated.View style={[styles.card, { width: WIDTH * scale, height: moving.height }]}>
      <Press aria-label={name} onPress={() => onSelect(data)} style={styles.fill}>
        <Poster source={data.imageName} style={styles.fill}>
          <Animated.View style={{ opacity: moving.opacity }}>
            <LocalisedText as="title" boxed numberOfLines={2} style={[onPicture, styles.name]}>
              {name}
            </LocalisedText>
          </Animated.View>
        </Poster>
      </Press>
    </Animated.View>
  );
});

const styles = StyleSheet.create({
  card: { borderRadius: radius.l, ...elevation.float },
  fill: { flex: 1 },
  name: { textAlign: 'center', paddingBottom: 4 },
});
