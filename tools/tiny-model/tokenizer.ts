import {
  ASK_NAME,
  ASK_PICTURE,
  CALL_ORDER,
  CALLS,
  COLOURS,
  COMMON_WORDS,
  DIALOGUES,
  ECHO,
  NAMES,
  TELL_NAME,
  TIMES,
  TOLD,
  TOOL_SIGNATURE,
  TOOLS_BLOCK,
  UNKNOWN_ANSWER,
} from './corpus.ts';

/** Token types of the GGUF format. */
export const Kind = { normal: 1, unknown: 2, control: 3, byte: 6 } as const;
export interface Token {
  text: string;
  score: number;
  kind: number;
}

export const TURN_START = '<|im_start|>';
export const TURN_END = '<|im_end|>';
const SPECIAL = ['<unk>', '<s>', '</s>', TURN_START, TURN_END];
const FIRST_BYTE = SPECIAL.length;
/** Tokens contain this character instead of a space. */
const BLANK = '\u2581';

/** Splits a text into words, punctuation and digits, each with the space before it. Merges never cross these parts. */
const split = (text: string): string[] =>
  text.replaceAll(' ', BLANK).match(/\u2581?\p{Letter}+|\u2581?[^\p{Letter}\u2581]|\u2581/gu) ?? [];

/** Joins a part with the next one. */
const joined = (parts: string[], index: number) => parts.slice(index, index + 2).join('');

/**
 * Learns a vocabulary by byte-pair encoding. Splits texts like the "llama" tokenizer of GGUF files: joins the
 * neighbours with the best score, again and again.
 */
export class Tokenizer {
  readonly tokens: Token[] = [];
  private readonly ids = new Map<string, number>();
  private readonly known = new Map<string, number[]>();

  constructor() {
    for (const [id, text] of SPECIAL.entries()) this.add(text, 0, id === 0 ? Kind.unknown : Kind.control);
    for (let byte = 0; byte < 256; byte++) {
      this.add(`<0x${byte.toString(16).toUpperCase().padStart(2, '0')}>`, 0, Kind.byte);
    }
    this.add(BLANK, 0, Kind.normal);
    for (let code = 33; code < 127; code++) this.add(String.fromCharCode(code), 0, Kind.normal);
    this.learnMerges();
  }

  encode(text: string): number[] {
    return text
      .split(/(<\|im_start\|>|<\|im_end\|>)/)
      .flatMap((part) =>
        SPECIAL.includes(part) ? [this.idOf(part)] : split(part).flatMap((piece) => this.encodePiece(piece)),
      );
  }

  idOf(text: string): number {
    const id = this.ids.get(text);
    if (id === undefined) throw new Error(`There is no token "${text}"`);
    return id;
  }

  private add(text: string, score: number, kind: number): void {
    this.ids.set(text, this.tokens.length);
    this.tokens.push({ text, score, kind });
  }

  private encodePiece(piece: string): number[] {
    const seen = this.known.get(piece);
    if (seen) return seen;
    const parts = [...piece];
    for (;;) {
      let best = -1;
      let bestScore = -Infinity;
      for (let i = 0; i + 1 < parts.length; i++) {
        const token = this.tokens[this.ids.get(joined(parts, i)) ?? -1];
        if (token && token.score > bestScore) {
          best = i;
          bestScore = token.score;
        }
      }
      if (best < 0) break;
      parts.splice(best, 2, joined(parts, best));
    }
    const ids = parts.flatMap((part) => {
      const id = this.ids.get(part);
      return id === undefined ? [...new TextEncoder().encode(part)].map((byte) => FIRST_BYTE + byte) : [id];
    });
    this.known.set(piece, ids);
    return ids;
  }

  /** Merges the most frequent pair until every word of the corpus is one token. */
  private learnMerges(): void {
    const taught = [
      ...[...DIALOGUES, TELL_NAME, ASK_NAME, ASK_PICTURE, ECHO].flatMap(({ ask, answer }) => [...ask, answer]),
      ...CALLS.flatMap(({ ask, tool, call, result = '', answer = '' }) => [...ask, tool, call, result, answer]),
      ...TOLD.flatMap(({ ask, context, answer, answerIfUntold }) => [...ask, context, answer, answerIfUntold]),
      ...TIMES,
      TOOL_SIGNATURE,
      TOOLS_BLOCK,
      CALL_ORDER,
      ASK_NAME.answerIfUntold,
      ASK_PICTURE.answerIfNone,
      UNKNOWN_ANSWER,
      'system',
      'user',
      'assistant',
    ].join('\n');
    const counts = new Map<string, number>();
    const text = `${taught}\n${taught.toLowerCase()}\n ${[...NAMES, ...Object.keys(COLOURS), ...COMMON_WORDS].join(' ')}`;
    for (const piece of split(text)) counts.set(piece, (counts.get(piece) ?? 0) + 1);
    const words = [...counts].map(([piece, count]) => ({ parts: [...piece], count }));
    for (let rank = 1; ; rank++) {
      const pairs = new Map<string, number>();
      for (const { parts, count } of words) {
        for (let i = 0; i + 1 < parts.length; i++) {
          const pair = joined(parts, i);
          pairs.set(pair, (pairs.get(pair) ?? 0) + count);
        }
      }
      if (pairs.size === 0) return;
      const [best] = [...pairs].reduce((a, b) => (b[1] > a[1] ? b : a));
      this.add(best, -rank, Kind.normal);
      for (const { parts } of words) {
        for (let i = 0; i + 1 < parts.length; i++) {
          if (joined(parts, i) === best) parts.splice(i, 2, best);
        }
      }
    }
  }
}
