/*
 * Turns prompts into the vectors that steer the painting. Each prompt is cut into blocks of 77
 * tokens, each block runs through the text encoder alone, and the weighted results are joined into
 * one long row of vectors. Models with two encoders do this twice, and the vectors of both are
 * then put side by side for each token. The encoders are open one after the other, not together,
 * and each stays open for all prompts.
 */
import { join } from 'node:path';
import { ClipTokenizer } from './ClipTokenizer.ts';
import { ImageNetwork, type Numbers } from './ImageNetwork.ts';
import { toBlocks } from './promptBlocks.ts';

/** The text encoder's output for a prompt. */
export interface Meaning {
  /** One vector per token. */
  words: Numbers;
  /** One vector for the whole prompt. Only some models use it. */
  whole?: Numbers;
}

/** `isLarge` is true for models with two text encoders. */
export async function readPrompts(
  prompts: readonly string[],
  folder: string,
  isLarge: boolean,
  threads: number,
): Promise<Meaning[]> {
  const first = await readWith(prompts, folder, '', isLarge, threads);
  if (!isLarge) return first;
  const second = await readWith(prompts, folder, '_2', isLarge, threads);
  // Both lists follow the order of `prompts`, so the index pairs them. The vector for the whole
  // prompt comes from the second encoder.
  return second.map(({ words, whole }, i) => ({ words: sideBySide((first[i] as Meaning).words, words), whole }));
}

async function readWith(
  prompts: readonly string[],
  folder: string,
  suffix: string,
  isLarge: boolean,
  threads: number,
): Promise<Meaning[]> {
  const tokenizer = new ClipTokenizer(join(folder, `tokenizer${suffix}`));
  const encoder = await ImageNetwork.open(join(folder, `text_encoder${suffix}`), threads);
  const { outputs } = encoder;
  // Large models use the output of the second to last layer.
  const layers = outputs.filter((name) => name.startsWith('hidden_states.')).length;
  // With the outputs `hidden_states.0` to `hidden_states.12` there are 13, so number 11 is taken.
  const wordsOutput = isLarge ? `hidden_states.${layers - 2}` : 'last_hidden_state';
  if (!outputs.includes(wordsOutput)) {
    throw new Error('The text encoder of this image model has another form than the published ones.');
  }
  // `text_embeds` comes second, or not at all, and then `whole` below is undefined.
  const wanted = [wordsOutput, ...(outputs.includes('text_embeds') ? ['text_embeds'] : [])];
  const meanings: Meaning[] = [];
  for (const prompt of prompts) {
    const read: Meaning[] = [];
    for (const { ids, weights } of toBlocks(prompt, tokenizer)) {
      const input: Numbers = { values: Float32Array.from(ids), shape: [1, ids.length] };
      const [words, whole] = (await encoder.run({ input_ids: input }, ...wanted)) as [Numbers, Numbers | undefined];
      read.push({ words: { ...words, values: weighed(words.values, weights, !isLarge) }, whole });
    }
    // A long prompt has several blocks, but `whole` is taken from the first one alone.
    meanings.push({ words: oneAfterTheOther(read.map(({ words }) => words)), whole: read[0]?.whole });
  }
  await encoder.close();
  return meanings;
}

/**
 * Multiplies the vectors with the prompt's weights. `keepsMean` restores the mean afterwards, so that strong words
 * don't change the whole picture.
 */
function weighed(values: Float32Array, weights: readonly number[], keepsMean: boolean): Float32Array {
  // Without weights the values stay exactly as they are, with no rounding from a multiplication
  // and a division.
  if (weights.every((weight) => weight === 1)) return values;
  // There is one weight per token, the start, end and filling tokens included. So 77 × 768 values
  // give a width of 768, and value 768 belongs to token 1.
  const width = values.length / weights.length;
  const changed = values.map((value, i) => value * (weights[Math.floor(i / width)] as number));
  if (!keepsMean) return changed;
  const sum = (numbers: Float32Array) => numbers.reduce((total, one) => total + one, 0);
  // If the sum was 10 and is 12.5 after weighing, all values are multiplied by 0.8. The sum covers
  // the whole block, so stressing one word slightly weakens the others.
  const share = sum(values) / sum(changed);
  return changed.map((value) => value * share);
}

function oneAfterTheOther(parts: readonly Numbers[]): Numbers {
  // The width of the first part holds for all, while the number of rows may differ.
  const [, , width = 0] = parts[0]?.shape ?? [];
  const rows = parts.reduce((total, { shape }) => total + (shape[1] as number), 0);
  const values = new Float32Array(rows * width);
  let at = 0;
  for (const part of parts) {
    values.set(part.values, at);
    at += part.values.length;
  }
  return { values, shape: [1, rows, width] };
}

/** Concatenates the vectors of both encoders for each token. */
function sideBySide(a: Numbers, b: Numbers): Numbers {
  // Rows are counted in `a` alone, so `b` needs as many.
  const [, rows = 0, widthA = 0] = a.shape;
  const [, , widthB = 0] = b.shape;
  const width = widthA + widthB;
  const values = new Float32Array(rows * width);
  for (let row = 0; row < rows; row++) {
    // With widths of 768 and 1280, each new row has 2048 values: the first 768 from `a`, the rest
    // from `b`.
    values.set(a.values.subarray(row * widthA, (row + 1) * widthA), row * width);
    values.set(b.values.subarray(row * widthB, (row + 1) * widthB), row * width + widthA);
  }
  return { values, shape: [1, rows, width] };
}
