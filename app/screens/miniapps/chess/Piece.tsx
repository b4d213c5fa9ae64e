/*
 * Draws one piece over the board and places it by its square's name plus any drag offset. It
 * ignores pointer events, so presses reach the square beneath. Being memoised, it is not rendered
 * again while another piece is dragged.
 */
import { memo } from 'react';
import { StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon } from '../../../../design/Icon.tsx';
import { boardColours, motion, pieceEdges } from '../../../../design/theme.ts';
import { isMotionReduced } from '../../../components/theme/reducedMotion.ts';
import type { PlacedPiece } from '../../../services/chess/followPieces.ts';

const GLYPHS = {
  p: 'mdi:chess-pawn',
  n: 'mdi:chess-knight',
  b: 'mdi:chess-bishop',
  r: 'mdi:chess-rook',
  q: 'mdi:chess-queen',
  k: 'mdi:chess-king',
} as const;

interface Props extends Pick<PlacedPiece, 'type' | 'color' | 'square'> {
  /** Size of a square. */
  size: number;
  /** Offset while it is being dragged. */
  carried?: { x: number; y: number };
}

/** A chess piece. Its movement is animated. */
export const Piece = memo(({ type, color, square, size, carried }: Props) => {
  // For e2 this gives column 4 and row 6, counted from the top left. With squares of 40 the piece
  // stands at (160, 240).
  const x = square.charCodeAt(0) - 'a'.charCodeAt(0);
  const y = 8 - Number(square[1]);
  // The position must stay in `transform`, the one property that `gliding` animates. A carried
  // piece drops that transition so that it follows the finger without delay.
  const place: ViewStyle = {
    width: size,
    height: size,
    transform: [{ translateX: x * size + (carried?.x ?? 0) }, { translateY: y * size + (carried?.y ?? 0) }],
  };
  return (
    <View
      style={[styles.piece, place, carried ? styles.carried : !isMotionReduced() && styles.gliding, pieceEdges[color]]}
    >
      <Icon name={GLYPHS[type]} size={size * 0.86} color={boardColours[color]} />
    </View>
  );
});

const styles = StyleSheet.create({
  piece: { position: 'absolute', alignItems: 'center', justifyContent: 'center', pointerEvents: 'none' },
  gliding: {
    transitionProperty: 'transform',
    transitionDuration: `${motion.move}ms`,
    transitionTimingFunction: motion.curve,
  },
  carried: { zIndex: 1 },
});
