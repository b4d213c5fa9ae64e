import { at, multiply, type Numbers, transpose } from './matrices.ts';
import type { Shape } from './shape.ts';

/** Attention is computed in blocks of rows, to avoid most of the masked scores. */
const ROWS_AT_A_TIME = 64;

/** The attention weights of the tokens `from` to `to`. */
export interface Shares {
  head: number;
  from: number;
  to: number;
  values: Numbers;
}

/** Queries, keys and values of all tokens. */
export interface Attention {
  q: Numbers;
  k: Numbers;
  v: Numbers;
}

/**
 * Rotary position embeddings: rotates each pair of numbers by an angle that grows with the position. Use direction -1
 * for gradients.
 */
export function rotate(matrix: Numbers, shape: Shape, direction: 1 | -1): void {
  const { width, headWidth, ropeBase } = shape;
  for (let pair = 0; pair < headWidth; pair += 2) {
    const speed = direction * ropeBase ** (-pair / headWidth);
    for (let start = 0, position = 0; start < matrix.length; start += width, position++) {
      const cos = Math.cos(position * speed);
      const sin = Math.sin(position * speed);
      for (let i = start + pair; i < start + width; i += headWidth) {
        const x = at(matrix, i);
        const y = at(matrix, i + 1);
        matrix[i] = x * cos - y * sin;
        matrix[i + 1] = x * sin + y * cos;
      }
    }
  }
}

export function attend({ q, k, v }: Attention, shape: Shape): { out: Numbers; shares: Shares[] } {
  const { width, headWidth } = shape;
  const length = q.length / width;
  const out = new Float64Array(q.length);
  const shares: Shares[] = [];
  for (let head = 0; head < width / headWidth; head++) {
    for (let from = 0; from < length; from += ROWS_AT_A_TIME) {
      const to = Math.min(from + ROWS_AT_A_TIME, length);
      const rows = to - from;
      const values = multiply(cut(q, shape, head, from, to), cut(k, shape, head, 0, to), rows, to, headWidth);
      for (let row = 0; row < rows; row++) {
        becomeShares(values.subarray(row * to, row * to + from + row + 1), headWidth);
        values.fill(0, row * to + from + row + 1, (row + 1) * to);
      }
      const seen = transpose(cut(v, shape, head, 0, to), to, headWidth);
      paste(out, multiply(values, seen, rows, headWidth, to), shape, head, from);
      shares.push({ head, from, to, values });
    }
  }
  return { out, shares };
}

export function attendBack(outGradient: Numbers, shares: Shares[], { q, k, v }: Attention, shape: Shape): Attention {
  const { headWidth } = shape;
  const gradients = { q: new Float64Array(q.length), k: new Float64Array(q.length), v: new Float64Array(q.length) };
  for (const { head, from, to, values } of shares) {
    const rows = to - from;
    const mixed = cut(outGradient, shape, head, from, to);
    const turned = transpose(mixed, rows, headWidth);
    paste(gradients.v, multiply(transpose(values, rows, to), turned, to, headWidth, rows), shape, head, 0);
    const scores = multiply(mixed, cut(v, shape, head, 0, to), rows, to, headWidth);
    for (let row = 0; row < rows; row++) {
      let mean = 0;
      for (let i = row * to; i < (row + 1) * to; i++) mean += at(values, i) * at(scores, i);
      for (let i = row * to; i < (row + 1) * to; i++) {
        scores[i] = (at(values, i) * (at(scores, i) - mean)) / Math.sqrt(headWidth);
      }
    }
    const keys = transpose(cut(k, shape, head, 0, to), to, headWidth);
    paste(gradients.q, multiply(scores, keys, rows, headWidth, to), shape, head, from);
    const queries = transpose(cut(q, shape, head, from, to), rows, headWidth);
    paste(gradients.k, multiply(transpose(scores, rows, to), queries, to, headWidth, rows), shape, head, 0);
  }
  return gradients;
}

/** Applies softmax to each row of scores. */
function becomeShares(scores: Numbers, headWidth: number): void {
  let highest = -Infinity;
  for (const score of scores) highest = Math.max(highest, score);
  let sum = 0;
  for (let i = 0; i < scores.length; i++) {
    const share = Math.exp((at(scores, i) - highest) / Math.sqrt(headWidth));
    scores[i] = share;
    sum += share;
  }
  for (let i = 0; i < scores.length; i++) scores[i] = at(scores, i) / sum;
}

/** Copies rows of one attention head to a new matrix. */
function cut(matrix: Numbers, shape: Shape, head: number, from: number, to: number): Numbers {
  const { width, headWidth } = shape;
  const out = new Float64Array((to - from) * headWidth);
  for (let row = from; row < to; row++) {
    const start = row * width + head * headWidth;
    out.set(matrix.subarray(start, start + headWidth), (row - from) * headWidth);
  }
  return out;
}

/** Adds rows of one attention head to the full matrix, starting at row `from`. */
function paste(target: Numbers, rows: Numbers, shape: Shape, head: number, from: number): void {
  const { width, headWidth } = shape;
  for (let i = 0; i < rows.length; i++) {
    const place = (from + Math.floor(i / headWidth)) * width + head * headWidth + (i % headWidth);
    target[place] = at(target, place) + at(rows, i);
  }
}
