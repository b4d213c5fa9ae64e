import { Chess, type Color, type Move, type PieceSymbol, type Square } from 'chess.js';
import { createStore } from 'zustand/vanilla';
import { followPieces, type PlacedPiece } from './followPieces.ts';
import { forceMove } from './forceMove.ts';

interface BoardState {
  /** Sorted by id. */
  pieces: PlacedPiece[];
  /** Squares of the last move. */
  moved: Square[];
}

export interface BoardMove {
  color: Color;
  san: string;
}

/** The position of the pieces, and the rules of chess. */
export class Board {
  private rules = new Chess();
  readonly state = createStore<BoardState>(() => ({ pieces: followPieces([], this.rules), moved: [] }));

  /** `onMove` gets every move, and the position after it. */
  constructor(private readonly onMove: (move: BoardMove, position: Chess) => void) {}

  get position(): string {
    return this.rules.fen();
  }

  get turn(): Color {
    return this.rules.turn();
  }

  get isInCheck(): boolean {
    return this.rules.inCheck();
  }

  /** The position in FEN, or that of a new game. */
  setUp(position?: string): void {
    this.rules = new Chess(position);
    this.show([]);
  }

  /** The legal moves of the current player, or of one piece. */
  moves(square?: Square): Move[] {
    return this.rules.moves({ verbose: true, square });
  }

  /** Returns false if the move is illegal. `promotion` is the new piece for a pawn on the last rank. */
  play(from: Square, to: Square, promotion: PieceSymbol = 'q'): boolean {
    if (!this.moves(from).some((move) => move.to === to)) return false;
    const move = this.rules.move({ from, to, promotion });
    this.show([from, to]);
    this.onMove(move, this.rules);
    return true;
  }

  /**
   * Makes a move of black, even if it is illegal. Returns a function that calls `onMove`. Throws the errors of
   * `forceMove`.
   */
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
