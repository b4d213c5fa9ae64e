import type { Chess, Color } from 'chess.js';

/** Title and message when the game has ended with a move of this colour. */
export function endOf(position: Chess, mover: Color): [title: string, message?: string] | undefined {
  if (position.isCheckmate()) return ['Checkmate!', mover === 'w' ? 'You win!' : 'You lost!'];
  if (position.isDrawByFiftyMoves()) return ['Draw!'];
  if (position.isStalemate()) return ['Stalemate!'];
  if (position.isThreefoldRepetition()) return ['Draw by threefold repetition!'];
  if (position.isInsufficientMaterial()) return ['Draw by insufficient material!'];
  if (position.isGameOver()) return ['Game over!'];
}
