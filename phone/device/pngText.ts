/*
 * Puts a text into a PNG picture and leaves its other chunks byte for byte as they were. The file
 * is cut into chunks up to IEND, those with the same keyword drop out, and a newly built chunk is
 * joined in with the rest.
 */
import { crc32 } from 'node:zlib';

const SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
/** Length, type and checksum stand around a chunk's data. */
const CHUNK_FRAME = 12;

interface Chunk {
  type: string;
  data: Buffer;
  /** As it stands in the file. */
  whole: Buffer;
}

/** The same picture with this text in its one "tEXt" chunk of the keyword. */
export function withTextChunk(png: Buffer, keyword: string, text: string): Buffer {
  const { chunks, rest } = readChunks(png);
  const isOurs = (chunk: Chunk) => chunk.type === 'tEXt' && keywordOf(chunk) === keyword;
  // A replaced text stays where the first old one stood, and a new one goes right before IEND. The
  // search can't fail, since readChunks returns only after it has met IEND.
  const place = chunks.findIndex((chunk) => isOurs(chunk) || chunk.type === 'IEND');
  const others = (part: Chunk[]) => part.filter((chunk) => !isOurs(chunk)).map((chunk) => chunk.whole);
  const written = textChunk(keyword, text);
  return Buffer.concat([SIGNATURE, ...others(chunks.slice(0, place)), written, ...others(chunks.slice(place)), rest]);
}

function readChunks(png: Buffer): { chunks: Chunk[]; rest: Buffer } {
  if (!png.subarray(0, SIGNATURE.length).equals(SIGNATURE)) throw new Error('The picture is not a PNG file');
  const chunks: Chunk[] = [];
  let at = SIGNATURE.length;
  while (chunks.at(-1)?.type !== 'IEND') {
    // With fewer than four bytes left there is no length to read. Taking 0 still leads past the
    // end, and so to the error below.
    const end = at + CHUNK_FRAME + (at + 4 <= png.length ? png.readUInt32BE(at) : 0);
    if (end > png.length) throw new Error('The PNG file is incomplete: its end is missing');
    const whole = png.subarray(at, end);
    chunks.push({ type: whole.toString('latin1', 4, 8), data: whole.subarray(8, -4), whole });
    at = end;
  }
  return { chunks, rest: png.subarray(at) };
}

const keywordOf = ({ data }: Chunk) => data.toString('latin1', 0, Math.max(0, data.indexOf(0)));

function textChunk(keyword: string, text: string): Buffer {
  if (!/^[\x20-\x7e\xa1-\xff]{1,79}$/.test(keyword)) throw new Error(`"${keyword}" can't name a text in a PNG file`);
  if (/\0|[^\0-\xff]/.test(text)) throw new Error('A text in a PNG file holds Latin letters only');
  const body = Buffer.from(`tEXt${keyword}\0${text}`, 'latin1');
  const chunk = Buffer.alloc(body.length + 8);
  // The length leaves out the four bytes of the type, while the checksum covers them. Keyword "a"
  // and text "b" give a body of 7, a length of 3 and a chunk of 15.
  chunk.writeUInt32BE(body.length - 4, 0);
  body.copy(chunk, 4);
  chunk.writeUInt32BE(crc32(body) >>> 0, body.length + 4);
  return chunk;
}
