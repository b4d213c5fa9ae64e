/*
 * Reads a "model.bin" into a map of named weights, and converts single weights to floats on
 * request. `Reader` moves through the file from start to end, so `parse` must read the fields
 * exactly in the order of the format. Weights keep their stored type and point into the file's
 * content without a copy. Reading past the end raises a RangeError, which `readWeights` reports as
 * a damaged file.
 */
import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { fileError } from '../../shared/AppPaths.ts';
import { fromHalves } from '../../shared/halfFloats.ts';

export interface Weight {
  shape: number[];
  type: number;
  bytes: Uint8Array;
}

/** All weights of a network by name. */
export type Weights = ReadonlyMap<string, Weight>;

/** Numbers of the data types in the file format. */
export const INT8 = 1;
const FLOAT32 = 0;
const INT16 = 2;
const INT32 = 3;
const FLOAT16 = 4;
const BFLOAT16 = 5;
/**
 * Bytes per number, indexed by type: FLOAT16 is type 4 and takes 2.
 */
const BYTES = [4, 1, 2, 4, 2, 2];

const OLDEST_VERSION = 4;
const NEWEST_VERSION = 6;

/** Reads "model.bin" of a converted model. */
export async function readWeights(file: string): Promise<Weights> {
  const content = await readFile(file).catch((error) => {
    throw fileError(error, file);
  });
  try {
    return parse(new Reader(content));
  } catch (error) {
    if (error instanceof RangeError) throw new Error(`${basename(file)} is damaged`);
    throw error;
  }
}

function parse(reader: Reader): Weights {
  const version = reader.number(4);
  if (version < OLDEST_VERSION || version > NEWEST_VERSION) {
    throw new Error(`model.bin has a form that can't be read (version ${version})`);
  }
  // Skips the kind of model and its revision.
  reader.text();
  reader.number(4);
  const weights = new Map<string, Weight>();
  // JavaScript evaluates arguments from left to right, so the name is read before its weight, as
  // in the file.
  for (let left = reader.number(4); left > 0; left--) weights.set(reader.text(), reader.weight());
  for (let left = reader.number(4); left > 0; left--) {
    const alias = reader.text();
    const name = reader.text();
    // Two names can refer to the same weight, but only one of them has a scale.
    for (const suffix of ['', '_scale']) {
      const weight = weights.get(name + suffix);
      // Both names then share one object. A name that isn't in the map yet is skipped.
      if (weight) weights.set(alias + suffix, weight);
    }
  }
  return weights;
}

/** Throws a RangeError for damaged files. */
class Reader {
  private at = 0;

  constructor(private readonly content: Buffer) {}

  number(bytes: number): number {
    this.at += bytes;
    return this.content.readUIntLE(this.at - bytes, bytes);
  }

  /** The length includes a zero byte at the end. */
  text(): string {
    return this.take(this.number(2)).toString('utf8').slice(0, -1);
  }

  weight(): Weight {
    const shape = Array.from({ length: this.number(1) }, () => this.number(4));
    const type = this.number(1);
    const bytes = this.take(this.number(4));
    const count = shape.reduce((product, size) => product * size, 1);
    // A shape of [2, 3] in FLOAT32 needs 24 bytes, and an empty shape counts as one number. An
    // unknown type gives NaN, which differs from any length, so it's rejected as well.
    if (bytes.length !== count * (BYTES[type] ?? Number.NaN)) throw new RangeError('A weight has another size');
    return { shape, type, bytes };
  }

  private take(length: number): Buffer {
    this.at += length;
    // Without this check `subarray` would return fewer bytes and raise no error.
    if (this.at > this.content.length) throw new RangeError('The file ends too early');
    return this.content.subarray(this.at - length, this.at);
  }
}

/** Converts a weight to 32-bit floats. */
export function floatsOf({ type, bytes }: Weight): Float32Array {
  // A typed array of 4-byte numbers must start at a multiple of 4, but a weight can start anywhere
  // in the file, so unaligned bytes are copied first. Aligned FLOAT32 weights are returned as a
  // view on the file's content, so callers must not change the result.
  const { buffer, byteOffset } = bytes.byteOffset % 4 ? new Uint8Array(bytes) : bytes;
  const count = bytes.length / (BYTES[type] as number);
  switch (type) {
    case FLOAT32:
      return new Float32Array(buffer, byteOffset, count);
    case INT8:
      return Float32Array.from(new Int8Array(buffer, byteOffset, count));
    case INT16:
      return Float32Array.from(new Int16Array(buffer, byteOffset, count));
    case INT32:
      return Float32Array.from(new Int32Array(buffer, byteOffset, count));
    case FLOAT16:
      return fromHalves(new Uint16Array(buffer, byteOffset, count));
    case BFLOAT16:
      // A BFLOAT16 is the upper half of a 32-bit float: 0x3F80 becomes 0x3F800000, which is 1.
      return new Float32Array(
        Uint32Array.from(new Uint16Array(buffer, byteOffset, count), (half) => half << 16).buffer,
      );
    default:
      throw new Error(`model.bin holds numbers of an unknown type (${type})`);
  }
}
