/** Parses the usual prompt syntax: (more), (more:1.3), [less], \(, BREAK, and any length. */
import type { ClipTokenizer } from './ClipTokenizer.ts';

export interface PromptPiece {
  text: string;
  weight: number;
  /** A new block starts after this part. */
  breaks?: boolean;
}

/** The input of the text encoder: a start token, 75 tokens and an end token. */
export interface PromptBlock {
  ids: number[];
  weights: number[];
}

const MARKS = /\\[\\()[\]]|:\s*([-+]?(?:\d+\.?\d*|\.\d+))\s*\)|\bBREAK\b|[\s\S]/gu;
/** References to LoRA and similar files, which aren't supported. */
const ADDITION = /<[a-z]+:[^<>]*>/gi;
const MORE = 1.1;
const LESS = 1 / MORE;
const TOKENS = 75;
/** A block is cut at a comma if there is one among its last tokens. */
const LOOK_BACK = 20;

export function parsePrompt(prompt: string): PromptPiece[] {
  const pieces: PromptPiece[] = [];
  /** Positions of the open round brackets. */
  const round: number[] = [];
  const square: number[] = [];
  const weigh = (from: number | undefined, by: number) => {
    for (const piece of pieces.slice(from)) piece.weight *= by;
  };
  let isNew = true;
  for (const [mark, weight] of prompt.replace(ADDITION, '').matchAll(MARKS)) {
    const here = pieces.length;
    if (mark === '(') round.push(here);
    else if (mark === '[') square.push(here);
    else if (mark === ')' && round.length) weigh(round.pop(), MORE);
    else if (mark === ']' && square.length) weigh(square.pop(), LESS);
    else if (weight && round.length) weigh(round.pop(), Number(weight));
    else if (mark === 'BREAK') pieces.push({ text: '', weight: 1, breaks: true });
    else {
      const text = /^\\./.test(mark) ? mark.slice(1) : mark;
      if (isNew) pieces.push({ text, weight: 1 });
      else (pieces.at(-1) as PromptPiece).text += text;
      isNew = false;
      continue;
    }
    isNew = true;
  }
  for (const from of round) weigh(from, MORE);
  for (const from of square) weigh(from, LESS);
  return joinEqual(pieces);
}

function joinEqual(pieces: readonly PromptPiece[]): PromptPiece[] {
  const joined: PromptPiece[] = [];
  for (const piece of pieces) {
    const last = joined.at(-1);
    if (last?.weight === piece.weight && !last.breaks && !piece.breaks) last.text += piece.text;
    else joined.push(piece);
  }
  return joined;
}

/** Splits a long prompt into several blocks, after a comma if possible. */
export function toBlocks(prompt: string, tokenizer: ClipTokenizer): PromptBlock[] {
  const [comma] = tokenizer.encode(',');
  const blocks: PromptBlock[] = [];
  let tokens: { id: number; weight: number }[] = [];
  const cut = (count: number) => {
    const now = tokens.slice(0, count);
    tokens = tokens.slice(count);
    const free = TOKENS - now.length;
    blocks.push({
      ids: [tokenizer.start, ...now.map(({ id }) => id), tokenizer.end, ...Array(free).fill(tokenizer.filling)],
      weights: [1, ...now.map(({ weight }) => weight), 1, ...Array(free).fill(1)],
    });
  };
  for (const { text, weight, breaks } of parsePrompt(prompt)) {
    if (breaks && tokens.length) cut(tokens.length);
    for (const id of tokenizer.encode(text)) {
      if (tokens.length === TOKENS) {
        const afterComma = tokens.map((token) => token.id).lastIndexOf(comma as number) + 1;
        cut(afterComma > TOKENS - LOOK_BACK ? afterComma : TOKENS);
      }
      tokens.push({ id, weight });
    }
  }
  if (tokens.length || !blocks.length) cut(tokens.length);
  return blocks;
}
