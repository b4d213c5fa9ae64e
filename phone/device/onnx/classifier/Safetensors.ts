/*
 * Reads tensors from a file that holds an 8-byte length, a JSON header and then the raw numbers.
 * `open` checks the header against the file's size, after which `rows` reads one piece at a time
 * from disk. Whoever opens a file has to call `close`.
 */
import { type FileHandle, open } from 'node:fs/promises';
import { basename } from 'node:path';

interface Entry {
  dtype: string;
  shape: number[];
  /**
   * Counted from the end of the header; `to` is exclusive.
   */
  data_offsets: [from: number, to: number];
}

/** Approximate size of a block, which contains whole rows. */
const BLOCK = 4 << 20;
const FLOAT_BYTES = 4;
/** The file starts with the length of its header. */
const LENGTH_BYTES = 8;

/** Reads a model's published weights in blocks, because the file may be larger than the memory. */
export class Safetensors {
  private constructor(
    private readonly file: FileHandle,
    private readonly start: number,
    private readonly entries: ReadonlyMap<string, Entry>,
  ) {}

  static async open(path: string): Promise<Safetensors> {
    const file = await open(path);
    try {
      const { size } = await file.stat();
      const length = Number(new DataView(await read(file, 0, LENGTH_BYTES)).getBigUint64(0, true));
      const start = LENGTH_BYTES + length;
      // Checked before the header is read, because a damaged length could ask for an enormous
      // buffer.
      if (start > size) throw cutShort();
      const { __metadata__, ...entries } = JSON.parse(Buffer.from(await read(file, LENGTH_BYTES, length)).toString());
      const found = Object.entries(entries as Record<string, Entry>);
      const end = found.reduce((last, [, { data_offsets }]) => Math.max(last, data_offsets[1]), 0);
      // With a header of 1,000 bytes and data up to 5,000, the file must have exactly 6,008.
      if (start + end !== size) throw cutShort();
      return new Safetensors(file, start, new Map(found));
    } catch (error) {
      // The caller gets no object to close in this case.
      await file.close();
      throw new Error(`The weights in ${basename(path)} can't be read: ${(error as Error).message}`);
    }
  }

  has(name: string): boolean {
    return this.entries.has(name);
  }

  shape(name: string): number[] {
    return this.entry(name).shape;
  }

  /** The values of a tensor, several rows at a time. */
  async *rows(name: string): AsyncGenerator<Float32Array> {
    const { shape, data_offsets } = this.entry(name);
    const [from, to] = data_offsets;
    // A tensor with one dimension counts as rows of one number.
    const row = FLOAT_BYTES * (shape.length > 1 ? (shape.at(-1) ?? 1) : 1);
    // For 768 numbers a row takes 3,072 bytes, so 1,365 rows fit and a step is 4,193,280 bytes. A
    // row larger than a block is still read whole.
    const step = Math.max(1, Math.floor(BLOCK / row)) * row;
    for (let at = from; at < to; at += step) {
      yield new Float32Array(await read(this.file, this.start + at, Math.min(step, to - at)));
    }
  }

  close(): Promise<void> {
    return this.file.close();
  }

  private entry(name: string): Entry {
    const entry = this.entries.get(name);
    if (!entry) throw new Error(`The model has no weights "${name}"`);
    if (entry.dtype !== 'F32') throw new Error(`The weights "${name}" are of the type ${entry.dtype}, not F32`);
    return entry;
  }
}

const cutShort = () => new Error('the file is incomplete');

async function read(file: FileHandle, from: number, length: number): Promise<ArrayBuffer> {
  const bytes = new Uint8Array(length);
  for (let done = 0; done < length; ) {
    // May return fewer bytes than asked for. None at all means that the file has ended.
    const { bytesRead } = await file.read(bytes, done, length - done, from + done);
    if (!bytesRead) throw cutShort();
    done += bytesRead;
  }
  return bytes.buffer;
}
