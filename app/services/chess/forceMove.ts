import { Chess, type Piece, type PieceSymbol, type Square } from 'chess.js';

export interface ForcedMove {
  /** The position after it; white moves next. */
  fen: string;
  /** Undefined if the piece wasn't on the board. */
  from?: Square;
  to: Square;
}

/** Piece, origin, destination and promotion. A lower-case "b" at the start is a bishop. */
const MOVE = /([pnbrqkPNBRQK])?([a-h]?[1-8]?)x?-?([a-h][1-8])([qrbnQRBN])?/;
const MARKS = /[+#][?!]*$/;

/** Required squares of king and rook for each castling right. */
const CASTLING: Record<string, [Square, Square, Piece['color']]> = {
  K: ['e1', 'h1', 'w'],
  Q: ['e1', 'a1', 'w'],
  k: ['e8', 'h8', 'b'],
  q: ['e8', 'a8', 'b'],
};

/**
 * Makes a move of black without checking the rules. Throws an error if the text isn't a move, or if the game couldn't
 * continue.
 */
export function forceMove(before: string, text: string): ForcedMove {
  const match = readMove(text.replace('=', '').replace(MARKS, ''));
  if (!match) throw new Error(`"${text}" is no move`);
  const { kind, hint, to, promotion } = match;
  const board = new Chess(before);
  if (board.get(to)?.type === 'k') throw new Error(`A king stands on ${to}`);

  const from = findOrigin(board, kind, /^[a-h]/.exec(hint)?.[0] ?? to[0]);
  if (from) board.remove(from);
  board.remove(to);
  const isPromoted = kind === 'p' && to.endsWith('1');
  if (!board.put({ type: isPromoted ? promotion : kind, color: 'b' }, to)) throw new Error(`${to} can't be taken`);

  const [placement, , , , ...clocks] = board.fen().split(' ');
  const rights = [...(before.split(' ')[2] ?? '')].filter((right) => mayCastle(board, right)).join('') || '-';
  const fen = [placement, 'w', rights, '-', ...clocks].join(' ');
  const after = new Chess(fen);
  const [king] = after.findPiece({ type: 'k', color: 'b' });
  if (!king || after.isAttacked(king, 'w')) throw new Error("Black's king could be taken");
  return { fen, from, to };
}

function readMove(text: string) {
  const found = MOVE.exec(text);
  if (!found) return;
  const [, piece = 'p', hint = '', to, promotion = 'q'] = found;
  return {
    kind: piece.toLowerCase() as PieceSymbol,
    hint,
    to: to as Square,
    promotion: promotion.toLowerCase() as PieceSymbol,
  };
}

/** The first black piece of this type, starting at rank 8. Pawns must be on `file`. */
function findOrigin(board: Chess, kind: PieceSymbol, file?: string): Square | undefined {
  return board
    .board()
    .flat()
    .find((piece) => piece?.color === 'b' && piece.type === kind && (kind !== 'p' || piece.square[0] === file))?.square;
}

function mayCastle(board: Chess, right: string): boolean {
  const [king, rook, color] = CASTLING[right] ?? [];
  const stands = (type: PieceSymbol, square?: Square) => {
    const piece = square && board.get(square);
    return piece && piece.type === type && piece.color === color;
  };
  return Boolean(stands('k', king) && stands('r', rook));
}
