/*
 * Checks how `forceMove` turns loose notation into a position, and which moves it refuses. The
 * accepted cases compare the whole FEN, so they also cover the side to move, the castling rights
 * and the clocks.
 */
import { describe, expect, it } from 'vitest';
import { forceMove } from './forceMove.ts';

/**
 * Black is to move after white's e4, with all other pieces at home.
 */
const START = 'rnbqkbnr/pppppppp/8/8/4P3/8/PPPP1PPP/RNBQKBNR b KQkq - 0 5';
const OPEN = 'r3k2r/8/8/8/3q4/2P5/P7/4K3 b kq - 0 30';

describe('forceMove', () => {
  // For "e5" the pawn is sought on the destination file, for "dxe4" on the named file d. In "Nd8"
  // the search from a8 onwards meets the knight on b8 first, and it replaces black's own queen.
  it.each([
    [
      'an advance takes the pawn of its file',
      START,
      'e5',
      'rnbqkbnr/pppp1ppp/8/4p3/4P3/8/PPPP1PPP/RNBQKBNR w KQkq - 0 5',
    ],
    ['a capture that of the named file', START, 'dxe4', 'rnbqkbnr/ppp1pppp/8/8/4p3/8/PPPP1PPP/RNBQKBNR w KQkq - 0 5'],
    ['a small "b" is a bishop', START, 'bxc3+', 'rn1qkbnr/pppppppp/8/8/4P3/2b5/PPPP1PPP/RNBQKBNR w KQkq - 0 5'],
    ['its own piece may go', START, 'Nd8', 'r1bnkbnr/pppppppp/8/8/4P3/8/PPPP1PPP/RNBQKBNR w KQkq - 0 5'],
    ['a rook that left can no longer castle', OPEN, 'Rd8', '3rk2r/8/8/8/3q4/2P5/P7/4K3 w k - 0 30'],
    ['a piece that black has lost comes from nowhere', OPEN, 'Nf3+', 'r3k2r/8/8/8/3q4/2P2n2/P7/4K3 w kq - 0 30'],
    ['a pawn becomes a queen', OPEN, 'h1', 'r3k2r/8/8/8/3q4/2P5/P7/4K2q w kq - 0 30'],
    ['or what the answer names', OPEN, 'gxh1=N#', 'r3k2r/8/8/8/3q4/2P5/P7/4K2n w kq - 0 30'],
  ])('%s', (_, before, text, after) => {
    expect(forceMove(before, text).fen).toBe(after);
  });

  it.each([
    ['castling', START, 'O-O'],
    ['a move onto a king', START, 'Qe1'],
    ['a pawn where none can stand', START, 'e8'],
    ['a king that could be taken', START, 'Kd3'],
  ])('refuses %s', (_, before, text) => {
    // The call is wrapped in a function, so that `expect` can catch the error.
    expect(() => forceMove(before, text)).toThrow();
  });
});
