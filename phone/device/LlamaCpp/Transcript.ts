import type { Token } from 'node-llama-cpp';

/** `end` is exclusive. */
export interface TokenRange {
  start: number;
  end: number;
}

/** The share of the context that is kept when the context is full. */
export const KEPT_SHARE = 0.75;

/**
 * Everything that was said in a chat, as the model reads it: the system text, then the turns. The last turn may contain
 * a reply.
 */
export class Transcript {
  /** `turns` are the starts of the turns, `replyStart` is the start of the last reply. */
  constructor(
    readonly tokens: Token[] = [],
    private turns: readonly number[] = [],
    private replyStart = tokens.length,
  ) {}

  get length(): number {
    return this.tokens.length;
  }

  get hasTurns(): boolean {
    return this.turns.length > 0;
  }

  /** Number of tokens that are never removed. */
  get systemLength(): number {
    return this.turns[0] ?? this.length;
  }

  /** The first turn to keep so that at most `size` tokens remain. The last turn if none is short enough. */
  turnThatFits(size: number): number {
    const wanted = this.systemLength + this.length - size;
    const turn = this.turns.findIndex((start) => start >= wanted);
    return turn < 0 ? Math.max(0, this.turns.length - 1) : turn;
  }

  /** Adds a new turn, up to the start of its reply. */
  addTurn(tokens: readonly Token[]): void {
    this.turns = [...this.turns, this.length];
    this.continueTurn(tokens);
  }

  /** Continues the reply. */
  add(tokens: readonly Token[]): void {
    for (const token of tokens) this.tokens.push(token);
  }

  dropReply(): void {
    this.tokens.length = this.replyStart;
  }

  dropLast(count: number): void {
    this.tokens.length -= count;
    this.replyStart = Math.min(this.replyStart, this.length);
  }

  /** The last turn goes on with these tokens, up to the start of its reply. */
  continueTurn(tokens: readonly Token[]): void {
    this.add(tokens);
    this.replyStart = this.length;
  }

  copy(): Transcript {
    return new Transcript([...this.tokens], this.turns, this.replyStart);
  }

  /** What share of the last question fits, when the reply gets its part of the room too. Can be more than 1. */
  questionThatFits(room: number): number {
    const start = this.turns.at(-1) ?? this.length;
    return (this.longestStart(room) - this.systemLength) / Math.max(1, this.replyStart - start);
  }

  /**
   * Removes the oldest turns of a full context. If the last one alone is too long, its question stays, and the reply
   * loses its beginning. Keeps the system text, and at least one token: an engine that loses its first token reads
   * everything again. Each range is counted after the removal of those before it.
   */
  makeRoom(room: number): TokenRange[] {
    const start = Math.max(1, this.systemLength);
    const last = this.turns.at(-1);
    if (last === undefined || start >= this.length) return [];
    const wanted = start + this.length - Math.floor(room * KEPT_SHARE);
    const cuts = [this.cut(start, this.turns.find((turn) => turn >= wanted) ?? last)];
    // Such as many lines of a scene that the model hasn't read yet.
    cuts.push(this.cut(start, start + this.replyStart - this.longestStart(room)));
    const longestReply = Math.floor(Math.max(0, room - this.replyStart) * KEPT_SHARE);
    cuts.push(this.cut(this.replyStart, this.length - longestReply));
    return cuts;
  }

  /** For system text and question together. */
  private longestStart(room: number): number {
    return this.systemLength + Math.floor(Math.max(0, room - this.systemLength) * KEPT_SHARE);
  }

  private cut(start: number, end: number): TokenRange {
    if (end <= start) return { start, end: start };
    const size = end - start;
    this.tokens.splice(start, size);
    this.turns = this.turns
      .filter((turn) => turn <= start || turn > end)
      .map((turn) => (turn > end ? turn - size : turn));
    this.replyStart = Math.max(start, this.replyStart - size);
    return { start, end };
  }
}
