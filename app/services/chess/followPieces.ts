import type { Chess, Piece, Square } from 'chess.js';

export interface PlacedPiece extends Piece {
  /** Stays the same when the piece moves. */
  id: number;
  square: Square;
}

/** Finds the new square of each piece, so that its movement can be animated. */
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
        // A pawn may have been promoted.
        take(({ type, color }) => type === 'p' && color === piece.color) ??
        ++lastId,
    }))
    .sort((a, b) => a.id - b.id);
}
