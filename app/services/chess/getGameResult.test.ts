/*
 * Checks the title and message for finished positions, and undefined for a running game.
 */
import { Chess } from 'chess.js';
import { expect, it } from 'vitest';
import { getGameResult } from './getGameResult.ts';

// Black made the last move in each case, so checkmate means that the user lost.
it.each([
  ['the start', 'rnbqkbnr/pppppppp/8/8/8/8/PPPPPPPP/RNBQKBNR w KQkq - 0 1', undefined],
  ['checkmate', 'rnb1kbnr/pppp1ppp/8/4p3/6Pq/5P2/PPPPP2P/RNBQKBNR w KQkq - 1 3', ['Checkmate!', 'You lost!']],
  ['fifty moves', '4k3/8/8/8/8/8/8/R3K3 w - - 100 90', ['Draw!']],
  ['stalemate', '7k/5Q2/8/8/8/8/8/K7 b - - 0 1', ['Stalemate!']],
  ['two kings', '7k/8/8/8/8/8/8/K7 b - - 0 1', ['Draw by insufficient material!']],
])('%s', (_, fen, end) => {
  expect(getGameResult(new Chess(fen), 'b')).toEqual(end);
});
