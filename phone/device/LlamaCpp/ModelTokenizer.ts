import type { LlamaModel, Token } from 'node-llama-cpp';

/** In tokens. A character has at most four bytes, and a token may hold a single byte. */
const LONGEST_CHARACTER = 4;
const BROKEN = '\uFFFD';

/** Converts text to a model's tokens and back. */
export class ModelTokenizer {
  constructor(private readonly model: LlamaModel) {}

  /** The tokens of a text that follows `before`, or that begins the prompt. */
  tokens(text: string, before?: Token): Token[] {
    if (before === undefined) return [...this.opening(text), ...this.model.tokenize(text, true)];
    // Some models put a space before a text at the beginning, but not before a continued one.
    return this.model.tokenize(text, true, this.model.isSpecialToken(before) ? undefined : 'trimLeadingSpace');
  }

  /** How many of the last tokens contain the closing text, and what else these tokens contain. */
  closing(tokens: readonly Token[], text: string): { count: number; rest: string } | undefined {
    for (let count = 1; text && count <= Math.min(Buffer.byteLength(text), tokens.length); count++) {
      const tail = this.model.detokenize(tokens.slice(-count), true);
      if (tail.endsWith(text)) return { count, rest: tail.slice(0, -text.length) };
      if (!text.endsWith(tail) && !tail.startsWith(BROKEN)) return undefined;
    }
    return undefined;
  }

  /**
   * Compares tokens with the text from `at` on. Returns where in the text each matching token ends. A token with only
   * part of a character ends where the character begins.
   */
  follow(tokens: readonly Token[], text: string, at: number): number[] {
    const ends: number[] = [];
    let part: Token[] = [];
    for (const token of tokens) {
      const before = tokens[ends.length - 1];
      part.push(token);
      const piece = this.model.detokenize(part, true, before === undefined ? undefined : [before]);
      const length = lengthAt(text, at, piece);
      if (length === undefined && piece.endsWith(BROKEN) && part.length < LONGEST_CHARACTER) continue;
      if (length === undefined) break;
      for (let inside = 1; inside < part.length; inside++) ends.push(at);
      at += length;
      ends.push(at);
      part = [];
    }
    return ends;
  }

  /** The tokens that must start the prompt. */
  opening(text: string): Token[] {
    const { shouldPrependBosToken, bos, bosString } = this.model.tokens;
    return shouldPrependBosToken && bos !== null && !(bosString && text.startsWith(bosString)) ? [bos] : [];
  }
}

/** Converts a growing reply to text. Includes control tokens, because some models mark their reasoning with them. */
export class Detokenizer {
  private readonly last: Token[] = [];
  private part: Token[] = [];

  constructor(private readonly model: LlamaModel) {}

  /** What this token adds to the text. Empty while a character is incomplete. */
  add(token: Token): string {
    this.part.push(token);
    const piece = this.model.detokenize(this.part, true, this.last);
    if (piece.endsWith(BROKEN) && this.part.length < LONGEST_CHARACTER) return '';
    this.last.push(...this.part);
    this.last.splice(0, this.last.length - LONGEST_CHARACTER);
    this.part = [];
    return piece;
  }
}

/**
 * The number of characters that a token covers at this position. Ignores the space that some models put after special
 * tokens.
 */
function lengthAt(text: string, at: number, piece: string): number | undefined {
  if (text.startsWith(piece, at)) return piece.length;
  return piece.startsWith(' ') && text.startsWith(piece.slice(1), at) ? piece.length - 1 : undefined;
}
