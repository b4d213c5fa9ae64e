import { fromHalves } from '../shared/halfFloats.ts';

/** Marks before weights, by the form that follows. */
const WHOLE = [0, 0x0002c056];
const HALF = 0x01306b47;

/** Reads the ".bin" half of an ncnn network from its start to its end. */
export class NcnnWeights {
  private at = 0;

  constructor(private readonly content: Buffer) {}

  floats(count: number): Float32Array {
    return new Float32Array(this.take(count * 4));
  }

  /** Weights that say in which form they are. */
  marked(count: number): Float32Array {
    const mark = Buffer.from(this.take(4)).readUInt32LE();
    if (WHOLE.includes(mark)) return this.floats(count);
    if (mark !== HALF) throw new Error("The upscaler's weights have a form that is not supported.");
    // Filled up to whole blocks of four bytes.
    return fromHalves(new Uint16Array(this.take(Math.ceil(count / 2) * 4), 0, count));
  }

  /** A copy, so that it begins where numbers may begin. */
  private take(length: number): ArrayBuffer {
    const { buffer, byteOffset } = this.content;
    const from = byteOffset + this.at;
    this.at += length;
    if (this.at > this.content.length)
      throw new Error('The upscaler model is damaged: its ".bin" file ends too early.');
    return buffer.slice(from, from + length) as ArrayBuffer;
  }
}
