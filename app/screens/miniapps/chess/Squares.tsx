import type { Square } from 'chess.js';
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { Press } from '../../../components/controls/Press.tsx';
import { useTranslation } from '../../../components/text/Translation.tsx';
import { boardColours, colour } from '../../../components/theme/theme.ts';
import type { PlacedPiece } from '../../../services/chess/followPieces.ts';

const NAMES = { p: 'pawn', n: 'knight', b: 'bishop', r: 'rook', q: 'queen', k: 'king' } as const;
const RANKS = [8, 7, 6, 5, 4, 3, 2, 1];
const ALL = RANKS.flatMap((rank) => [...'abcdefgh'].map((file) => `${file}${rank}` as Square));

interface Props {
  pieces: readonly PlacedPiece[];
  moved: readonly Square[];
  held?: Square;
  targets: readonly Square[];
  onPress: (square: Square) => void;
}

/** The board itself: what is pressed, and what a screen reader tells of. */
export const Squares = memo(({ pieces, moved, held, targets, onPress }: Props) => {
  const { t } = useTranslation();
  const at = new Map(pieces.map((piece) => [piece.square, piece]));
  return (
    <View style={styles.board}>
      {ALL.map((square, index) => {
        const piece = at.get(square);
        const isDark = (index + Math.floor(index / 8)) % 2 === 1;
        const isTarget = targets.includes(square);
        const name = piece && t(`${piece.color === 'w' ? 'white' : 'black'} ${NAMES[piece.type]}`);
        return (
          <Press
            key={square}
            aria-label={name ? `${square}, ${name}` : square}
            aria-pressed={square === held}
            onPress={() => onPress(square)}
            style={[
              styles.square,
              isDark && styles.dark,
              (moved.includes(square) || square === held) && (isDark ? styles.movedDark : styles.moved),
            ]}
          >
            {isTarget ? <View style={piece ? styles.capture : styles.dot} /> : null}
          </Press>
        );
      })}
    </View>
  );
});

const styles = StyleSheet.create({
  board: { ...StyleSheet.absoluteFill, flexDirection: 'row', flexWrap: 'wrap' },
  square: {
    width: '12.5%',
    height: '12.5%',
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: boardColours.light,
  },
  dark: { backgroundColor: boardColours.dark },
  moved: { backgroundColor: boardColours.movedLight },
  movedDark: { backgroundColor: boardColours.movedDark },
  dot: { width: '30%', height: '30%', borderRadius: 99, backgroundColor: boardColours.target },
  capture: { ...StyleSheet.absoluteFill, borderWidth: 3, borderColor: colour.danger },
});
