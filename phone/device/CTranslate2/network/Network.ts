import { type InferenceSession, Tensor } from 'onnxruntime-node';

/** Decodes one source text step by step. */
export interface Decoder {
  /**
   * Takes the newest token of each beam, and from which beam of the step before it goes on. Gives for each beam the
   * logarithms of how likely every token comes next.
   */
  step(newest: readonly number[], from: readonly number[]): Promise<Float32Array[]>;
}

/** Reads one text and writes another, both as the numbers of their tokens. */
export interface Network {
  /** The most tokens of the source, and of the new text with its start and end tokens. */
  positions: number;
  read(source: readonly number[]): Promise<Decoder>;
  release(): Promise<void>;
}

export type Tensors = Record<string, Tensor>;

export const integers = (values: readonly number[], dims: readonly number[] = [values.length]): Tensor =>
  new Tensor('int64', BigInt64Array.from(values, BigInt), dims);

/** What the decoder remembers of its own text before the first step. */
export const emptyCache = (heads: number, size: number): Tensor =>
  new Tensor('float32', new Float32Array(0), [1, heads, 0, size]);

/** The part of each beam. */
export function rowsOf(tensor: Tensor | undefined, beams: number): Float32Array[] {
  const data = tensor?.data as Float32Array;
  const size = data.length / beams;
  return Array.from({ length: beams }, (_, beam) => data.subarray(beam * size, (beam + 1) * size));
}

export async function releaseAll(sessions: readonly InferenceSession[]): Promise<void> {
  for (const session of sessions) await session.release();
}
