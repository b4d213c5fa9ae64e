import type { Chess, Color } from 'chess.js';

/** Title and message if the game has ended; undefined if it continues. `mover` made the last move. */
export function getGameResult(position: Chess, mover: Color): [title: string, message?: string] | undefined {
  if (position.isCheckmate()) return ['Checkmate!', mover === 'w' ? 'You win!' : 'You lost!'];
  if (position.isDrawByFiftyMoves()) return ['Draw!'];
  if (position.isStalemate()) return ['Stalemate!'];
  if (position.isThreefoldRepetition()) return ['Draw by threefold repetition!'];
  if (position.isInsufficientMaterial()) return ['Draw by insufficient material!'];
  if (position.isGameOver()) return ['Game over!'];
}
