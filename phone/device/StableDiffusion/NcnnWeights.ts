import { fromHalves } from '../shared/halfFloats.ts';

/** Values before the weights that tell their format. */
const WHOLE = [0, 0x0002c056];
const HALF = 0x01306b47;

/** Reads the ".bin" file of an ncnn network sequentially. */
export class NcnnWeights {
  private at = 0;

  constructor(private readonly content: Buffer) {}

  floats(count: number): Float32Array {
    return new Float32Array(this.take(count * 4));
  }

  /** Reads weights that begin with their format. */
  marked(count: number): Float32Array {
    const mark = Buffer.from(this.take(4)).readUInt32LE();
    if (WHOLE.includes(mark)) return this.floats(count);
    if (mark !== HALF) throw new Error("The upscaler's weights have a form that is not supported.");
    // Padded to a multiple of four bytes.
    return fromHalves(new Uint16Array(this.take(Math.ceil(count / 2) * 4), 0, count));
  }

  /** Copies the bytes, because typed arrays need an aligned offset. */
  private take(length: number): ArrayBuffer {
    const { buffer, byteOffset } = this.content;
    const from = byteOffset + this.at;
    this.at += length;
    if (this.at > this.content.length)
      throw new Error('The upscaler model is damaged: its ".bin" file ends too early.');
    return buffer.slice(from, from + length) as ArrayBuffer;
  }
}
