import { isUtf8 } from 'node:buffer';
import { createReadStream } from 'node:fs';
import { pipeline } from 'node:stream';
import { promisify } from 'node:util';
import { constants, createInflateRaw, inflateRaw } from 'node:zlib';
import { type Entry, getFileNameLowLevel, validateFileName, type ZipFile } from 'yauzl';
import type { OldLetters } from '../../ports/zip.ts';
import type { ArchiveFile } from './ArchiveFile.ts';

const BLOCK = 1 << 20;
const INFLATED_BLOCK = 1 << 18;
/** Smaller files are read at once, because creating a stream takes longer. */
const SMALL = 1 << 18;

const STORED = 0;
const DEFLATED = 8;
const UNIX = 3;
const FILE_TYPE = 0o170000;
const PLAIN_TYPES = [0, 0o100000, 0o040000];
/** Size of the header before each file's name. */
const HEADER_BYTES = 30;

export interface Archive {
  path: string;
  zip: ZipFile;
  file: ArchiveFile;
}

const UTF8_MARK = 0x800;
/** Holds the name in UTF-8, beside the old one. */
const UNICODE_PATH = 0x7075;

/** Many programs write UTF-8 without saying so. */
export function nameOf({ fileNameRaw, extraFields }: Entry, letters: OldLetters): string {
  const isNew = isUtf8(fileNameRaw) || extraFields.some(({ id }) => id === UNICODE_PATH);
  if (isNew || letters === 'cp437') {
    return getFileNameLowLevel(isUtf8(fileNameRaw) ? UTF8_MARK : 0, fileNameRaw, extraFields, false);
  }
  // Before anything looks for a "\": in Shift-JIS it may be half of a letter.
  return new TextDecoder(letters).decode(fileNameRaw).replaceAll('\\', '/');
}

/** Checks the list of files. */
export function checkMembers(entries: Entry[]): void {
  for (const entry of entries) check(entry);
  // Overlapping members are used for zip bombs.
  let end = 0;
  for (const entry of entries.toSorted((a, b) => a.relativeOffsetOfLocalHeader - b.relativeOffsetOfLocalHeader)) {
    if (entry.relativeOffsetOfLocalHeader < end) {
      throw new Error(`The archive holds the same bytes twice: ${entry.fileName}`);
    }
    end = entry.relativeOffsetOfLocalHeader + HEADER_BYTES + entry.fileNameLength + entry.compressedSize;
  }
}

function check(entry: Entry): void {
  const problem = validateFileName(entry.fileName);
  if (problem) throw new Error(problem);
  const isUnix = entry.versionMadeBy >> 8 === UNIX;
  const type = (entry.externalFileAttributes >>> 16) & FILE_TYPE;
  if (isUnix && !PLAIN_TYPES.includes(type)) throw new Error(`The archive holds a link: ${entry.fileName}`);
  if (entry.isEncrypted()) throw new Error('The archive is protected by a password');
  if (![STORED, DEFLATED].includes(entry.compressionMethod)) throw new Error('The archive is packed in an unknown way');
}

/** Uses larger blocks than the reader's own streams, which is several times faster. */
export async function contentOf({ path, zip, file }: Archive, entry: Entry): Promise<AsyncIterable<Buffer> | Buffer[]> {
  if (entry.compressedSize === 0) return [];
  const { fileDataStart: start } = await zip.readLocalFileHeaderPromise(entry, { minimal: true });
  const isStored = entry.compressionMethod === STORED;
  if (Math.max(entry.compressedSize, entry.uncompressedSize) <= SMALL) {
    const packed = await file.bytes(start, entry.compressedSize);
    return [isStored ? packed : await inflated(packed, entry)];
  }
  const end = start + entry.compressedSize - 1;
  const packed = createReadStream(path, { start, end, highWaterMark: BLOCK });
  if (isStored) return packed;
  const chunkSize = Math.min(Math.max(entry.uncompressedSize, constants.Z_MIN_CHUNK), INFLATED_BLOCK);
  return pipeline(packed, createInflateRaw({ chunkSize }), () => {});
}

async function inflated(packed: Buffer, { uncompressedSize, fileName }: Entry): Promise<Buffer> {
  try {
    return await promisify(inflateRaw)(packed, { maxOutputLength: Math.max(uncompressedSize, 1) });
  } catch {
    throw new Error(`The archive is damaged: ${fileName}`);
  }
}
