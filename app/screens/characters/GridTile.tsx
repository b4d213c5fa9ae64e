import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { Press } from '../../../design/Press.tsx';
import { colour, motion, radius, shine } from '../../../design/theme.ts';
import type { DragPart } from '../../components/layout/DragGrid.tsx';
import type { Persona } from '../../models/User.ts';
import type { CharFolder } from '../../services/characters/list/characterOrder.ts';
import { CharacterCard } from './CharacterCard.tsx';
import { FolderCard } from './FolderCard.tsx';

/** Margin of each card; the space between two cards is twice as large. */
export const TILE_MARGIN = 6;

interface Props {
  entry: CharFolder;
  user: Persona;
  small: boolean;
  /** Its state during a drag. */
  part: DragPart | undefined;
  onPress: (entry: CharFolder) => void;
}

/** A character or a folder in the grid. When one is dragged over another, both shrink to show the new folder. */
export const GridTile = memo(function GridTile({ entry, user, small, part, onPress }: Props) {
  const { path, characters } = entry;
  const [character, ...others] = characters;
  if (!character) return null;
  const isFolder = others.length > 0;
  return (
    <View style={[styles.tile, part === 'target' && styles.open, { borderRadius: small ? radius.m : radius.l }]}>
      <View style={[styles.card, part && SHAPES[part]]}>
        <Press
          aria-label={isFolder ? path : character.charCard.data.name}
          onPress={() => onPress(entry)}
          style={styles.card}
        >
          {isFolder ? (
            <FolderCard name={path} characters={characters} small={small} />
          ) : (
            <CharacterCard character={character} user={user} small={small} style={styles.card} />
          )}
        </Press>
      </View>
    </View>
  );
});

/** The original position of a dragged card. */
export const EmptyTile = () => <View style={[styles.tile, styles.empty]} />;

const styles = StyleSheet.create({
  tile: { flex: 1, margin: TILE_MARGIN },
  card: {
    flex: 1,
    borderRadius: radius.l,
    transformOrigin: '24% 20%',
    transitionProperty: 'transform',
    transitionDuration: `${motion.fade}ms`,
    transitionTimingFunction: 'ease-out',
  },
  open: { backgroundColor: colour.tint, boxShadow: `0 0 0 2px ${colour.primary}` },
  empty: { borderRadius: radius.l, backgroundColor: shine(0.04) },
});

/** The grid enlarges the dragged card. Over a target it gets smaller, so that the target is visible. */
const SHAPES = StyleSheet.create({
  held: { transformOrigin: 'center' },
  between: { transformOrigin: 'center', transform: [{ scale: 0.58 }] },
  landing: { transformOrigin: 'center', transform: [{ scale: 0.65 }, { rotate: '5deg' }] },
  target: { transform: [{ scale: 0.64 }] },
});
