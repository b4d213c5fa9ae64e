import { at, type Numbers } from './matrices.ts';

export const NORM_EPSILON = 1e-5;

export function normalise(input: Numbers, gain: Numbers): Numbers {
  const width = gain.length;
  const out = new Float64Array(input.length);
  for (let start = 0; start < input.length; start += width) {
    let squares = 0;
    for (let i = 0; i < width; i++) squares += at(input, start + i) ** 2;
    const scale = 1 / Math.sqrt(squares / width + NORM_EPSILON);
    for (let i = 0; i < width; i++) out[start + i] = at(input, start + i) * scale * at(gain, i);
  }
  return out;
}

/** Backward pass: adds the gradients of the input and of the gain. */
export function normaliseBack(
  outGradient: Numbers,
  input: Numbers,
  gain: Numbers,
  inputGradient: Numbers,
  gainGradient: Numbers,
): void {
  const width = gain.length;
  for (let start = 0; start < input.length; start += width) {
    let squares = 0;
    let projection = 0;
    for (let i = 0; i < width; i++) {
      squares += at(input, start + i) ** 2;
      projection += at(outGradient, start + i) * at(gain, i) * at(input, start + i);
    }
    const meanSquare = squares / width + NORM_EPSILON;
    const scale = 1 / Math.sqrt(meanSquare);
    const pull = projection / (width * meanSquare);
    for (let i = 0; i < width; i++) {
      const x = at(input, start + i);
      const gradient = at(outGradient, start + i);
      gainGradient[i] = at(gainGradient, i) + gradient * x * scale;
      inputGradient[start + i] = at(inputGradient, start + i) + scale * (gradient * at(gain, i) - x * pull);
    }
  }
}
