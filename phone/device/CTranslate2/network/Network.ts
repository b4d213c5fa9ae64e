import { type InferenceSession, Tensor } from 'onnxruntime-node';

/** Decodes one source text step by step. */
export interface Decoder {
  /**
   * Takes the newest token of each beam, and the index of the beam that it continues. Returns the log probabilities of
   * all tokens for each beam.
   */
  step(newest: readonly number[], from: readonly number[]): Promise<Float32Array[]>;
}

/** An encoder-decoder model. Texts are lists of token ids. */
export interface Network {
  /** The maximum number of tokens in the source, and in the new text including start and end tokens. */
  positions: number;
  read(source: readonly number[]): Promise<Decoder>;
  release(): Promise<void>;
}

export type Tensors = Record<string, Tensor>;

export const integers = (values: readonly number[], dims: readonly number[] = [values.length]): Tensor =>
  new Tensor('int64', BigInt64Array.from(values, BigInt), dims);

/** The decoder's cache before the first step. */
export const emptyCache = (heads: number, size: number): Tensor =>
  new Tensor('float32', new Float32Array(0), [1, heads, 0, size]);

/** Splits a tensor into one part for each beam. */
export function rowsOf(tensor: Tensor | undefined, beams: number): Float32Array[] {
  const data = tensor?.data as Float32Array;
  const size = data.length / beams;
  return Array.from({ length: beams }, (_, beam) => data.subarray(beam * size, (beam + 1) * size));
}

export async function releaseAll(sessions: readonly InferenceSession[]): Promise<void> {
  for (const session of sessions) await session.release();
}
