import type { Chess, Piece, Square } from 'chess.js';

export interface PlacedPiece extends Piece {
  /** The same for as long as the piece is on the board, wherever it goes. */
  id: number;
  square: Square;
}

/** Which piece of the position before stands where now: so each can be seen moving. */
export function followPieces(before: readonly PlacedPiece[], board: Chess): PlacedPiece[] {
  const left = new Set(before);
  let lastId = Math.max(0, ...before.map(({ id }) => id));
  const take = (isSame: (piece: PlacedPiece) => boolean) => {
    const found = [...left].find(isSame);
    if (found) left.delete(found);
    return found?.id;
  };
  const now = board
    .board()
    .flat()
    .filter((piece) => piece !== null)
    .map((piece) => ({
      ...piece,
      id: take(({ square, type, color }) => square === piece.square && type === piece.type && color === piece.color),
    }));
  return now
    .map((piece) => ({
      ...piece,
      id:
        piece.id ??
        take(({ type, color }) => type === piece.type && color === piece.color) ??
        // A pawn on the last rank has become something else.
        take(({ type, color }) => type === 'p' && color === piece.color) ??
        ++lastId,
    }))
    .sort((a, b) => a.id - b.id);
}
