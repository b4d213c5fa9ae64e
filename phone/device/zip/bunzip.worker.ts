import Bzip2 from '@foxglove/wasm-bz2';
import { serveThread } from '../shared/serveThread.ts';
import type { Block } from './findBlocks.ts';

const HEAD = Buffer.from('BZh9');
const END = [0x17, 0x72, 0x45, 0x38, 0x50, 0x90];
/** The maximum unpacked size of a block with 900,000 bytes, because five bytes can represent up to 259 equal ones. */
const LARGEST = 46_620_000;

const operations = {
  async unpack(block: Block): Promise<Uint8Array> {
    decoder ??= Bzip2.init();
    const bzip2 = await decoder;
    try {
      return bzip2.decompress(fileOf(block), LARGEST);
    } catch (error) {
      throw new Error('The archive is damaged', { cause: error });
    }
  },
};
let decoder: Promise<Bzip2> | undefined;

/** Creates a complete bzip2 file with this block. Shifts the block to the start of a byte. */
function fileOf({ bytes, firstBit, bits }: Block): Uint8Array {
  const file = new Uint8Array(HEAD.length + bytes.length + END.length + 5);
  file.set(HEAD);
  for (let at = 0; at < bytes.length; at++) {
    file[HEAD.length + at] = ((bytes[at] as number) << firstBit) | ((bytes[at + 1] ?? 0) >> (8 - firstBit));
  }
  // With a single block, the file's checksum is the same as the block's.
  const checksum = file.slice(HEAD.length + END.length, HEAD.length + END.length + 4);
  const last = HEAD.length + (bits >> 3);
  const used = bits & 7;
  file[last] = (file[last] as number) & (0xff00 >> used);
  [...END, ...checksum].forEach((byte, index) => {
    file[last + index] = (file[last + index] as number) | (byte >> used);
    file[last + index + 1] = byte << (8 - used);
  });
  return file;
}

serveThread(operations);

export type Bunzip = typeof operations;
