import { Chess, type Color, type Move, type PieceSymbol, type Square } from 'chess.js';
import { createStore } from 'zustand/vanilla';
import { followPieces, type PlacedPiece } from './followPieces.ts';
import { forceMove } from './forceMove.ts';

interface BoardState {
  /** In the order of their ids. */
  pieces: PlacedPiece[];
  /** The squares of the last move. */
  moved: Square[];
}

export interface BoardMove {
  color: Color;
  san: string;
}

/** The pieces on their squares, and the rules. */
export class Board {
  private rules = new Chess();
  readonly state = createStore<BoardState>(() => ({ pieces: followPieces([], this.rules), moved: [] }));

  /** `onMove` hears of every move, with the position after it. */
  constructor(private readonly onMove: (move: BoardMove, position: Chess) => void) {}

  get position(): string {
    return this.rules.fen();
  }

  get turn(): Color {
    return this.rules.turn();
  }

  /** The legal ones of the side to move, or of one of its pieces. */
  moves(square?: Square): Move[] {
    return this.rules.moves({ verbose: true, square });
  }

  /** False when no legal move joins the two squares. `promotion`: what a pawn becomes on the last rank. */
  play(from: Square, to: Square, promotion: PieceSymbol = 'q'): boolean {
    if (!this.moves(from).some((move) => move.to === to)) return false;
    const move = this.rules.move({ from, to, promotion });
    this.show([from, to]);
    this.onMove(move, this.rules);
    return true;
  }

  /** Puts black's move on the board, legal or not. Gives what tells `onMove` of it. Fails as `forceMove`. */
  force(text: string): () => void {
    const { fen, from, to } = forceMove(this.position, text);
    this.rules = new Chess(fen);
    this.show(from ? [from, to] : [to]);
    return () => this.onMove({ color: 'b', san: text }, this.rules);
  }

  private show(moved: Square[]): void {
    this.state.setState(({ pieces }) => ({ pieces: followPieces(pieces, this.rules), moved }));
  }
}
