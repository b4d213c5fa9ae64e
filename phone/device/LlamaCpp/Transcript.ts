import type { Token } from 'node-llama-cpp';

/** `end` is exclusive. */
export interface TokenRange {
  start: number;
  end: number;
}

/** The share of the context that is kept when it is full. */
export const KEPT_SHARE = 0.75;

/** All that was said in a chat, as the model reads it: the system text, then turns, the last of which may hold a reply. */
export class Transcript {
  /** `turns` holds where each turn begins, `replyStart` where the last reply does. */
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

  /** How many tokens are never cut. */
  get systemLength(): number {
    return this.turns[0] ?? this.length;
  }

  /** The first turn that may stay when at most `size` tokens are kept; the last one when none is short enough. */
  turnThatFits(size: number): number {
    const wanted = this.systemLength + this.length - size;
    const turn = this.turns.findIndex((start) => start >= wanted);
    return turn < 0 ? Math.max(0, this.turns.length - 1) : turn;
  }

  /** A new turn, up to the point where its reply begins. */
  addTurn(tokens: readonly Token[]): void {
    this.turns = [...this.turns, this.length];
    this.add(tokens);
    this.replyStart = this.length;
  }

  /** Goes on with the reply. */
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

  /**
   * Cuts whole oldest turns until at most `size` tokens are left, and the beginning of the last turn only when that
   * alone is too long. The system text stays, and at least one token: an engine that loses its first reads all again.
   */
  cutTo(size: number): TokenRange {
    const start = Math.max(1, this.systemLength);
    const wanted = start + this.length - size;
    if (wanted <= start || start >= this.length) return { start, end: start };
    const end = this.turns.find((turn) => turn >= wanted) ?? Math.min(wanted, this.length - 1);
    this.cut({ start, end });
    return { start, end };
  }

  private cut({ start, end }: TokenRange): void {
    const size = end - start;
    this.tokens.splice(start, size);
    this.turns = [start, ...this.turns.filter((turn) => turn > end).map((turn) => turn - size)];
    this.replyStart = Math.max(start, this.replyStart - size);
  }
}
