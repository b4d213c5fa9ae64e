import type { LlamaModel, Token } from 'node-llama-cpp';

/** In tokens: a character has at most four bytes, and a token may hold a single byte. */
const LONGEST_CHARACTER = 4;
const BROKEN = '\uFFFD';

/** Converts text to a model's tokens and back. */
export class ModelTokenizer {
  constructor(private readonly model: LlamaModel) {}

  /** Tokens of a text that stands behind `before`, or opens the whole prompt. */
  tokens(text: string, before?: Token): Token[] {
    if (before === undefined) return [...this.opening(text), ...this.model.tokenize(text, true)];
    // Some models put a blank before a text that begins anew; one that goes on has none.
    return this.model.tokenize(text, true, this.model.isSpecialToken(before) ? undefined : 'trimLeadingSpace');
  }

  /** How many of the last tokens a closing text takes, and what else they spell. */
  closing(tokens: readonly Token[], text: string): { count: number; rest: string } | undefined {
    for (let count = 1; text && count <= Math.min(Buffer.byteLength(text), tokens.length); count++) {
      const tail = this.model.detokenize(tokens.slice(-count), true);
      if (tail.endsWith(text)) return { count, rest: tail.slice(0, -text.length) };
      if (!text.endsWith(tail) && !tail.startsWith(BROKEN)) return undefined;
    }
    return undefined;
  }

  /**
   * Follows tokens as long as they spell the text from `at` on, and gives where in the text each of them ends.
   * One that holds only part of a character ends where the character begins.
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

  /** What this token adds to the text: nothing while a character is incomplete. */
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

/** How much of the text a piece covers there. The blank that some models put behind special tokens is no part of it. */
function lengthAt(text: string, at: number, piece: string): number | undefined {
  if (text.startsWith(piece, at)) return piece.length;
  return piece.startsWith(' ') && text.startsWith(piece.slice(1), at) ? piece.length - 1 : undefined;
}
