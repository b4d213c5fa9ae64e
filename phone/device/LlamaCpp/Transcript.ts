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
    this.add(tokens);
    this.replyStart = this.length;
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

  /**
   * Removes whole turns, oldest first, until at most `size` tokens remain. If the last turn alone is too long, removes
   * its beginning. Keeps the system text, and at least one token: an engine that loses its first token reads everything
   * again.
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
