/*
 * Joins taps and drags into one way of moving pieces. Both end in `move`, which checks the target
 * with the game and then plays the move, asks for a promotion piece or announces a refusal.
 * `Squares` takes the taps, while a pan responder on the surrounding view takes over once the
 * finger has moved far enough. The position comes from the store of the game's board; the held
 * square, the drag offset and a pending promotion are local state.
 */
import type { Square } from 'chess.js';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { AccessibilityInfo, PanResponder, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { elevation, radius } from '../../../../design/theme.ts';
import { t } from '../../../i18n/translation.ts';
import type { ChessGame } from '../../../services/chess/ChessGame.ts';
import { Piece } from './Piece.tsx';
import { PromotionChoice } from './PromotionChoice.tsx';
import { Squares } from './Squares.tsx';

/** Shorter movements count as taps. */
const STILL = 6;

/** Announces a text to screen readers. */
const say = (text: string) => AccessibilityInfo.announceForAccessibility(text);

interface Carried {
  from: Square;
  x: number;
  y: number;
}

/** The chessboard. The user moves a piece by tapping it and its target, or by dragging it. */
export function ChessBoard({ game, size }: { game: ChessGame; size: number }) {
  const { pieces, moved } = useStore(game.board.state);
  const [held, setHeld] = useState<Square>();
  const [carried, setCarried] = useState<Carried>();
  const [promoted, setPromoted] = useState<{ from: Square; to: Square }>();
  const cell = size / 8;
  const targets = held ? game.targetsOf(held) : [];

  const refuse = (from: Square, to: Square) => {
    if (from !== to) say(t("{{from}} to {{to}} isn't possible", { from, to }));
  };
  // Drags arrive here without passing through `press`, so the target is checked here too. A pawn
  // reaching rank 8 is not played yet: it waits in `promoted` until a piece is chosen. Rank 8 is
  // enough because the user plays white.
  const move = (from: Square, to: Square) => {
    setHeld(undefined);
    if (!game.targetsOf(from).includes(to)) return refuse(from, to);
    const isPawn = pieces.some(({ square, type }) => square === from && type === 'p');
    if (isPawn && to.endsWith('8')) setPromoted({ from, to });
    else game.play(from, to);
  };
  // With e2 held, a tap on e4 tries the move, a tap on another movable piece holds that one
  // instead, and a second tap on e2 releases it.
  const press = (square: Square) => {
    const isMovable = game.targetsOf(square).length > 0;
    if (held && square !== held && !isMovable) move(held, square);
    else setHeld(square !== held && isMovable ? square : undefined);
  };

  const [from, to] = moved;
  const isUsersTurn = game.board.turn === 'w';
  // Speaks when it is white's turn, so the opponent's move is announced and the user's own is not.
  useEffect(() => {
    if (from && isUsersTurn) say(to ? t('{{from}} to {{to}}', { from, to }) : from);
  }, [from, to, isUsersTurn]);

  // The pan responder is created once and would otherwise keep the `cell`, `game` and `move` of
  // the first render. The layout effect refreshes them after each render.
  const latest = useRef({ cell, game, move });
  useLayoutEffect(() => {
    latest.current = { cell, game, move };
  });
  const board = useRef<View>(null);
  const [drags] = useState(() => {
    let corner = { x: 0, y: 0 };
    let start = corner;
    let from: Square | undefined;
    // With the corner at (20, 100) and cells of 40, the point (190, 330) gives column 4 and row 5,
    // thus e3. Points outside the board give undefined.
    const squareAt = (x: number, y: number) => {
      const file = 'abcdefgh'[Math.floor((x - corner.x) / latest.current.cell)];
      const rank = 8 - Math.floor((y - corner.y) / latest.current.cell);
      return file && rank >= 1 && rank <= 8 ? (`${file}${rank}` as Square) : undefined;
    };
    return PanResponder.create({
      onStartShouldSetPanResponderCapture: ({ nativeEvent }) => {
        start = { x: nativeEvent.pageX, y: nativeEvent.pageY };
        board.current?.measureInWindow((x, y) => {
          corner = { x, y };
        });
        // The touch is just recorded here. Claiming it would keep taps from the squares.
        return false;
      },
      onMoveShouldSetPanResponderCapture: (_, { dx, dy }) => {
        from = squareAt(start.x, start.y);
        return Math.hypot(dx, dy) > STILL && Boolean(from && latest.current.game.targetsOf(from).length);
      },
      onPanResponderGrant: () => setHeld(from),
      onPanResponderMove: (_, { dx, dy }) => from && setCarried({ from, x: dx, y: dy }),
      onPanResponderRelease: (_, { moveX, moveY }) => {
        setCarried(undefined);
        const to = squareAt(moveX, moveY);
        // A piece dropped on its own square is released silently, since `refuse` ignores equal
        // squares. One dropped outside the board stays held.
        if (from && to) latest.current.move(from, to);
      },
      onPanResponderTerminate: () => setCarried(undefined),
    });
  });

  return (
    <View ref={board} {...drags.panHandlers} style={[styles.board, { width: size, height: size }]}>
      <Squares pieces={pieces} moved={moved} held={held} targets={targets} onPress={press} />
      {pieces.map(({ id, type, color, square }) => (
        <Piece
          key={id}
          type={type}
          color={color}
          square={square}
          size={cell}
          carried={carried?.from === square ? carried : undefined}
        />
      ))}
      {promoted ? (
        <PromotionChoice
          onChoose={(promotion) => {
            // Closing the dialog without a choice also clears this state but plays nothing, so the
            // pawn stays where it was.
            setPromoted(undefined);
            game.play(promoted.from, promoted.to, promotion);
          }}
          onClose={() => setPromoted(undefined)}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  board: {
    alignSelf: 'center',
    borderRadius: radius.m,
    overflow: 'hidden',
    ...elevation.float,
    touchAction: 'none',
  },
});
