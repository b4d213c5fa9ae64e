const SIGNATURE = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a];
/** Bytes around a chunk's data: 4 for the length, 4 for the type and 4 for the checksum. */
const AROUND_DATA = 12;

interface Chunk {
  type: string;
  start: number;
  /** Start of the next chunk. Beyond the file's end if the file is truncated. */
  end: number;
  data: Uint8Array;
}

/** The text of the first "tEXt" chunk with this keyword. Null if there is none. */
export function findPNGtEXtChunkData(bytes: Uint8Array, keyword: string): string | null {
  for (const chunk of chunks(bytes)) {
    const text = textOf(chunk, keyword);
    if (text && chunk.end > bytes.length) throw new Error('The PNG file is cut short');
    if (text) return new TextDecoder().decode(text);
  }
  return null;
}

/** Sets the text of the "tEXt" chunk with this keyword and removes all others. */
export function modifyOrInsertPNGtEXtChunk(bytes: Uint8Array, keyword: string, text: string): Uint8Array {
  if (!/^[ -~]{1,79}$/.test(keyword)) throw new Error(`"${keyword}" can't name a text in a PNG file`);
  if (!SIGNATURE.every((byte, index) => bytes[index] === byte)) throw new Error('The picture is not a PNG file');
  const all = [...chunks(bytes)];
  const old = all.filter((chunk) => textOf(chunk, keyword));
  const place = old[0] ?? all.find(({ type }) => type === 'IEND');
  if (!place) throw new Error('IEND chunk not found in PNG file');
  if ((all.at(-1)?.end ?? 0) > bytes.length) throw new Error('The PNG file is cut short');
  const before = all.filter((chunk) => chunk.start < place.start);
  const after = all.filter((chunk) => chunk.start >= place.start && !old.includes(chunk));
  const copy = (chunk: Chunk) => bytes.subarray(chunk.start, chunk.end);
  return joined([
    bytes.subarray(0, SIGNATURE.length),
    ...before.map(copy),
    textChunk(keyword, text),
    ...after.map(copy),
  ]);
}

/** Reads a big-endian number from four characters, which represent bytes. */
export function readPNGUInt32(text: string, index: number): number {
  if (index < 0 || index + 4 > text.length) throw new Error('Index out of bounds');
  return [0, 1, 2, 3].reduce((sum, offset) => sum * 256 + (text.charCodeAt(index + offset) & 0xff), 0);
}

function* chunks(bytes: Uint8Array): Generator<Chunk> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  let start = SIGNATURE.length;
  let type = '';
  while (start < bytes.length) {
    const hasHeader = start + 8 <= bytes.length;
    // Some programs write a few bytes after the last chunk.
    if (!hasHeader && type === 'IEND') return;
    if (!hasHeader) throw new Error('The PNG file is cut short');
    const end = start + AROUND_DATA + view.getUint32(start);
    type = String.fromCharCode(...bytes.subarray(start + 4, start + 8));
    yield { type, start, end, data: bytes.subarray(start + 8, end - 4) };
    start = end;
  }
}

/** The bytes after the keyword and a zero byte. Undefined if this isn't such a text chunk. */
function textOf({ type, data }: Chunk, keyword: string): Uint8Array | undefined {
  const beginning = new TextEncoder().encode(`${keyword}\0`);
  const matches = type === 'tEXt' && beginning.every((byte, index) => data[index] === byte);
  return matches ? data.subarray(beginning.length) : undefined;
}

function textChunk(keyword: string, text: string): Uint8Array {
  const body = new TextEncoder().encode(`tEXt${keyword}\0${text}`);
  return joined([uint32(body.length - 4), body, uint32(crc32(body))]);
}

function joined(parts: Uint8Array[]): Uint8Array {
  const whole = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0));
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}

function uint32(value: number): Uint8Array {
  const bytes = new Uint8Array(4);
  new DataView(bytes.buffer).setUint32(0, value);
  return bytes;
}

const CRC_TABLE = Uint32Array.from({ length: 256 }, (_, byte) => {
  let value = byte;
  for (let bit = 0; bit < 8; bit++) value = value & 1 ? (value >>> 1) ^ 0xedb88320 : value >>> 1;
  return value;
});

function crc32(bytes: Uint8Array): number {
  let crc = 0xffffffff;
  for (const byte of bytes) crc = (crc >>> 8) ^ (CRC_TABLE[(crc ^ byte) & 0xff] ?? 0);
  return (crc ^ 0xffffffff) >>> 0;
}
