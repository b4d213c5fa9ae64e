import { createReadStream } from 'node:fs';

/** The marks at the start of a block and at the end of the last one. */
const BLOCK = 0x314159265359;
const END = 0x177245385090;
const MARK_BITS = 48;

const READ = 1 << 20;
/** Maximum size of a packed block in bytes. */
const LONGEST = 1 << 21;
const STEP = 4;

/** A block of a bzip2 file. It can start and end at any bit. */
export interface Block {
  bytes: Uint8Array;
  firstBit: number;
  bits: number;
}

interface Mark {
  bit: number;
  isEnd: boolean;
}

/** For each value of two bytes that can occur inside a mark: how many bits of the mark come before them. */
const before = new Map<number, number[]>();
for (const mark of [BLOCK, END]) {
  for (let bits = 1; bits <= STEP * 8; bits++) {
    const pair = Math.floor(mark / 2 ** (MARK_BITS - 16 - bits)) % 2 ** 16;
    before.set(pair, [...(before.get(pair) ?? []), bits]);
  }
}
const isPartOfMark = new Uint8Array(1 << 16);
for (const pair of before.keys()) isPartOfMark[pair] = 1;

/** Finds the blocks of a bzip2 file, which can be unpacked independently. */
export async function* findBlocks(path: string): AsyncGenerator<Block> {
  let bytes = Buffer.alloc(0);
  let open: Mark | undefined;
  for await (const more of createReadStream(path, { highWaterMark: READ })) {
    // The end may contain the first part of a mark.
    const from = Math.max(0, bytes.length - 2 * STEP);
    bytes = Buffer.concat([bytes, more]);
    for (const mark of marksIn(bytes, from - (from % STEP))) {
      if (open && mark.bit <= open.bit) continue;
      if (open && !open.isEnd) yield cut(bytes, open.bit, mark.bit);
      open = mark;
    }
    const start = open ? open.bit >> 3 : 0;
    bytes = bytes.subarray(start);
    if (open) open = { ...open, bit: open.bit & 7 };
    if (!open || (!open.isEnd && bytes.length > LONGEST)) break;
  }
  if (!open?.isEnd) throw new Error('The archive is damaged');
}

function* marksIn(bytes: Buffer, from: number): Generator<Mark> {
  for (let at = from; at + 1 < bytes.length; at += STEP) {
    const pair = ((bytes[at] as number) << 8) | (bytes[at + 1] as number);
    if (!isPartOfMark[pair]) continue;
    for (const bits of before.get(pair) ?? []) {
      const bit = at * 8 - bits;
      const found = bit >= 0 ? markAt(bytes, bit) : undefined;
      if (found === BLOCK || found === END) yield { bit, isEnd: found === END };
    }
  }
}

function markAt(bytes: Buffer, bit: number): number | undefined {
  const at = bit >> 3;
  const shift = bit & 7;
  if (at + 7 > bytes.length) return undefined;
  const rest = bytes.readUIntBE(at, 6) % 2 ** (MARK_BITS - shift);
  return rest * 2 ** shift + ((bytes[at + 6] as number) >> (8 - shift));
}

const cut = (bytes: Buffer, from: number, to: number): Block => ({
  // Copied, because otherwise the whole buffer would be sent to the thread.
  bytes: new Uint8Array(bytes.subarray(from >> 3, (to + 7) >> 3)),
  firstBit: from & 7,
  bits: to - from,
});
