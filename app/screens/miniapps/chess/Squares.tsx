/*
 * Renders the 64 squares as buttons, marks the last move, the held square and the possible
 * targets, and reports presses to the parent. It knows no chess rules; position and targets come
 * in as props. Its own state is just the square that the Tab key reaches: an arrow key moves the
 * focus, and the focus event then updates that square.
 */
import type { Square } from 'chess.js';
import { type KeyboardEvent, memo, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Press } from '../../../../design/Press.tsx';
import { boardColours, colour } from '../../../../design/theme.ts';
import { t } from '../../../i18n/translation.ts';
import type { PlacedPiece } from '../../../services/chess/followPieces.ts';

const NAMES = { p: 'pawn', n: 'knight', b: 'bishop', r: 'rook', q: 'queen', k: 'king' } as const;
const RANKS = [8, 7, 6, 5, 4, 3, 2, 1];
/**
 * Runs from a8 at index 0 to h1 at index 63, row by row as on the screen. The index arithmetic
 * below relies on this order; e2 has index 52.
 */
const ALL = RANKS.flatMap((rank) => [...'abcdefgh'].map((file) => `${file}${rank}` as Square));

interface Props {
  pieces: readonly PlacedPiece[];
  moved: readonly Square[];
  held?: Square;
  targets: readonly Square[];
  onPress: (square: Square) => void;
}

/** The next square for an arrow key; undefined at the edge of the board. */
function goalOf(key: string, from: number): number | undefined {
  // From e2, index 52, ArrowUp gives 44 (e3), Home 48 (a2) and End 55 (h2). At an edge the arrows
  // give the same index again; undefined is the answer to other keys.
  const column = from % 8;
  const goals: Record<string, number> = {
    ArrowLeft: column > 0 ? from - 1 : from,
    ArrowRight: column < 7 ? from + 1 : from,
    ArrowUp: from > 7 ? from - 8 : from,
    ArrowDown: from < 56 ? from + 8 : from,
    Home: from - column,
    End: from - column + 7,
  };
  return goals[key];
}

/** The squares of the board, which handle presses and screen readers. */
export const Squares = memo(({ pieces, moved, held, targets, onPress }: Props) => {
  const at = new Map(pieces.map((piece) => [piece.square, piece]));
  const board = useRef<View>(null);
  // The board is one tab stop. The arrow keys move between the squares.
  const [current, setCurrent] = useState(ALL.indexOf('e2'));
  const pressKey = (event: KeyboardEvent) => {
    const goal = goalOf(event.key, current);
    if (goal === undefined) return;
    // Keeps the arrow keys, Home and End from scrolling the page as well. Other keys have returned
    // before, so they keep their usual effect.
    event.preventDefault();
    // Buttons are found in document order, which matches `ALL`. This holds as long as each square
    // renders exactly one button and the board contains no others.
    const squares = (board.current as unknown as HTMLElement).querySelectorAll<HTMLElement>('[role=button], button');
    squares[goal]?.focus();
  };
  return (
    <View ref={board} style={styles.board} {...{ onKeyDown: pressKey }}>
      {ALL.map((square, index) => {
        const piece = at.get(square);
        // Adding the row number shifts the pattern by one per row: a8 gives 0 and is light, a7
        // gives 8 + 1 = 9 and is dark.
        const isDark = (index + Math.floor(index / 8)) % 2 === 1;
        const isTarget = targets.includes(square);
        const name = piece && t(`${piece.color === 'w' ? 'white' : 'black'} ${NAMES[piece.type]}`);
        return (
          <Press
            key={square}
            aria-label={name ? `${square}, ${name}` : square}
            aria-pressed={square === held}
            tabIndex={index === current ? 0 : -1}
            onFocus={() => setCurrent(index)}
            onPress={() => onPress(square)}
            style={[
              styles.square,
              isDark && styles.dark,
              index === current && styles.current,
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
  // Otherwise the neighbours would cover the focus ring.
  current: { zIndex: 1 },
  moved: { backgroundColor: boardColours.movedLight },
  movedDark: { backgroundColor: boardColours.movedDark },
  dot: { width: '30%', height: '30%', borderRadius: 99, backgroundColor: boardColours.target },
  capture: { ...StyleSheet.absoluteFill, borderWidth: 3, borderColor: colour.danger },
});
