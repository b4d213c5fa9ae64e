/*
 * Runs the model forward over one text, compares its predictions with the targets, and then goes
 * back through the same steps to find the gradient. `readLayer` returns all its intermediate
 * results, because the backward pass needs them, and the layers are then visited in reverse.
 * `streamGradient` carries the gradient from layer to layer. The embedding matrix serves at both
 * ends, for reading tokens and for scoring them, so it receives two contributions. The caller must
 * clear `gradient` before a new sum.
 */
import { attend, attendBack, rotate } from './attention.ts';
import { addTo, at, multiply, type Numbers, transpose } from './matrices.ts';
import { normalise, normaliseBack } from './norm.ts';
import { layoutOf, type Shape } from './shape.ts';

/** Marks tokens that aren't learned, such as those of the user's text. */
export const IGNORED = -1;

/**
 * `loss` is a sum over the learned positions, not a mean, so divide it by `learned` to compare
 * texts. That is 0 if all targets are ignored.
 */
export interface Lesson {
  loss: number;
  learned: number;
  right: number;
}

/**
 * Computes the gradient of the loss for one text and adds it to `gradient`. `targets` contains the next token for each
 * position.
 */
export function learn(tokens: number[], targets: number[], weights: Numbers, gradient: Numbers, shape: Shape): Lesson {
  const { width, hidden, vocabulary } = shape;
  const length = tokens.length;
  const places = new Map(layoutOf(shape).map((tensor) => [tensor.name, tensor]));
  const part = (all: Numbers, name: string) => {
    const { offset = 0, rows = 0, columns = 0 } = places.get(`${name}.weight`) ?? {};
    // A view, not a copy, so adding to it changes `gradient` itself. An unknown name gives an
    // empty view and no error.
    return all.subarray(offset, offset + rows * columns);
  };
  const weight = (name: string) => part(weights, name);
  /** Backward pass of a matrix: adds the matrix's gradient and returns the input's gradient. */
  const matrixBack = (name: string, outGradient: Numbers, input: Numbers, rows: number, columns: number) => {
    const count = input.length / columns;
    // Each position contributes the product of its output gradient and its input. Multiplying the
    // transposed matrices sums these over all positions.
    const own = multiply(transpose(outGradient, count, rows), transpose(input, count, columns), rows, columns, count);
    addTo(part(gradient, name), own);
    return multiply(outGradient, transpose(weight(name), rows, columns), count, columns, rows);
  };

  const embedding = weight('token_embd');
  let stream: Numbers = new Float64Array(length * width);
  tokens.forEach((token, t) => {
    stream.set(embedding.subarray(token * width, (token + 1) * width), t * width);
  });

  const readLayer = (layer: number, input: Numbers) => {
    const normed = normalise(input, weight(`blk.${layer}.attn_norm`));
    const project = (name: string) => multiply(normed, weight(`blk.${layer}.attn_${name}`), length, width, width);
    const projected = { q: project('q'), k: project('k'), v: project('v') };
    rotate(projected.q, shape, 1);
    rotate(projected.k, shape, 1);
    const attention = attend(projected, shape);
    const middle = multiply(attention.out, weight(`blk.${layer}.attn_output`), length, width, width);
    // Adds the layer's input back, so that attention only contributes a change. `input` itself
    // must stay as it is for the backward pass.
    addTo(middle, input);
    const normedMiddle = normalise(middle, weight(`blk.${layer}.ffn_norm`));
    const gate = multiply(normedMiddle, weight(`blk.${layer}.ffn_gate`), length, hidden, width);
    const up = multiply(normedMiddle, weight(`blk.${layer}.ffn_up`), length, hidden, width);
    const gated = gate.map((x, i) => (x / (1 + Math.exp(-x))) * at(up, i));
    const out = multiply(gated, weight(`blk.${layer}.ffn_down`), length, width, hidden);
    addTo(out, middle);
    return { layer, input, normed, projected, attention, middle, normedMiddle, gate, up, gated, out };
  };
  const steps: ReturnType<typeof readLayer>[] = [];
  for (let layer = 0; layer < shape.layers; layer++) {
    const step = readLayer(layer, stream);
    steps.push(step);
    stream = step.out;
  }

  // Only these positions are scored, as a score for every word of the vocabulary is expensive.
  // From here on, `i` counts learned positions and `t` counts positions in the text.
  const positions = targets.flatMap((target, t) => (target === IGNORED ? [] : [t]));
  const learned = positions.length;
  const last = new Float64Array(learned * width);
  positions.forEach((t, i) => {
    last.set(stream.subarray(t * width, (t + 1) * width), i * width);
  });
  const normedLast = normalise(last, weight('output_norm'));
  const scores = multiply(normedLast, embedding, learned, vocabulary, width);
  let loss = 0;
  let right = 0;
  positions.forEach((t, i) => {
    const row = scores.subarray(i * vocabulary, (i + 1) * vocabulary);
    const wanted = targets[t] as number;
    const highest = row.reduce((a, b) => Math.max(a, b));
    // Has to happen before the loop replaces the scores by probabilities. A tie for the highest
    // score counts as right.
    if (at(row, wanted) === highest) right++;
    let sum = 0;
    for (let token = 0; token < vocabulary; token++) {
      // Subtracting the highest score makes the largest exponent 0, so that `Math.exp` can't
      // overflow. The probabilities stay the same.
      const chance = Math.exp(at(row, token) - highest);
      row[token] = chance;
      sum += chance;
    }
    for (let token = 0; token < vocabulary; token++) row[token] = at(row, token) / sum;
    loss -= Math.log(at(row, wanted));
    row[wanted] = at(row, wanted) - 1; // The gradient of the scores is the probabilities minus the expected answer.
  });

  const normedLastGradient = matrixBack('token_embd', scores, normedLast, vocabulary, width);
  const lastGradient = new Float64Array(last.length);
  normaliseBack(normedLastGradient, last, weight('output_norm'), lastGradient, part(gradient, 'output_norm'));
  const streamGradient = new Float64Array(length * width);
  // Positions without a target start at zero, but can still receive a gradient through attention,
  // because later positions read from them.
  positions.forEach((t, i) => {
    streamGradient.set(lastGradient.subarray(i * width, (i + 1) * width), t * width);
  });

  for (const step of steps.reverse()) {
    const name = (matrix: string) => `blk.${step.layer}.${matrix}`;
    const gatedGradient = matrixBack(name('ffn_down'), streamGradient, step.gated, width, hidden);
    const gateGradient = new Float64Array(gatedGradient.length);
    const upGradient = new Float64Array(gatedGradient.length);
    for (let i = 0; i < gatedGradient.length; i++) {
      const x = at(step.gate, i);
      const sigmoid = 1 / (1 + Math.exp(-x));
      upGradient[i] = at(gatedGradient, i) * x * sigmoid;
      // The derivative of `x * sigmoid(x)`, times the other factor `up`. At x = 0 it is 0.5.
      gateGradient[i] = at(gatedGradient, i) * at(step.up, i) * sigmoid * (1 + x * (1 - sigmoid));
    }
    const normedMiddleGradient = matrixBack(name('ffn_gate'), gateGradient, step.normedMiddle, hidden, width);
    addTo(normedMiddleGradient, matrixBack(name('ffn_up'), upGradient, step.normedMiddle, hidden, width));
    const middleGain = weight(name('ffn_norm'));
    // `streamGradient` still holds the gradient of the path around the feed-forward part, and this
    // part's share joins it. That's why `ffn_down` had to be handled before.
    normaliseBack(normedMiddleGradient, step.middle, middleGain, streamGradient, part(gradient, name('ffn_norm')));

    const mixedGradient = matrixBack(name('attn_output'), streamGradient, step.attention.out, width, width);
    const { q, k, v } = attendBack(mixedGradient, step.attention.shares, step.projected, shape);
    // The forward pass rotated queries and keys, so their gradients must be turned back by the
    // same angles before they reach the matrices.
    rotate(q, shape, -1);
    rotate(k, shape, -1);
    const normedGradient = matrixBack(name('attn_q'), q, step.normed, width, width);
    addTo(normedGradient, matrixBack(name('attn_k'), k, step.normed, width, width));
    addTo(normedGradient, matrixBack(name('attn_v'), v, step.normed, width, width));
    const gain = weight(name('attn_norm'));
    normaliseBack(normedGradient, step.input, gain, streamGradient, part(gradient, name('attn_norm')));
  }

  const embeddingGradient = part(gradient, 'token_embd');
  tokens.forEach((token, t) => {
    for (let i = 0; i < width; i++) {
      const place = token * width + i;
      // Adds instead of assigning, because a token can occur several times in the text, and the
      // scoring step has already left its share here.
      embeddingGradient[place] = at(embeddingGradient, place) + at(streamGradient, t * width + i);
    }
  });
  return { loss, learned, right };
}
