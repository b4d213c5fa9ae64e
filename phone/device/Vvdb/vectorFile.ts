import {
  closeSync,
  fstatSync,
  fsyncSync,
  ftruncateSync,
  openSync,
  readSync,
  rmSync,
  statSync,
  writeSync,
} from 'node:fs';
import { basename, dirname } from 'node:path';
import { crc32 } from 'node:zlib';
import { renameNow } from '../shared/rename.ts';

/**
 * The file format: a magic number, then the entries. Each entry has the length of its text, a checksum of the rest, the
 * vector, and the text, padded to a multiple of four bytes. New entries are appended.
 */
const MARK = Buffer.from('VVDB\x01\0\0\0');
const HEAD = 8;
export const VECTOR_LENGTH = 1024;
const VECTOR_BYTES = VECTOR_LENGTH * Float32Array.BYTES_PER_ELEMENT;

export interface Entry {
  /** The length is 1, or 0 for a zero vector. */
  vector: Float32Array;
  /** JSON text of an object with sorted properties. */
  metadata: string;
}

/** Changes with every change of the file. Empty if there is no file. */
export function fileVersion(file: string): string {
  const found = statSync(file, { throwIfNoEntry: false });
  return found ? `${found.ino} ${found.size} ${found.mtimeMs}` : '';
}

/** `isWhole` is false if parts of the file were skipped, such as an entry that is incomplete after a power failure. */
export function readEntries(file: string): { entries: Entry[]; isWhole: boolean } {
  const bytes = readWhole(file);
  const entries: Entry[] = [];
  let damaged = 0;
  let at = MARK.length;
  if (!bytes.subarray(0, at).equals(MARK)) [damaged, at] = [1, bytes.length];
  while (at < bytes.length) {
    const end = at + HEAD + VECTOR_BYTES + (at + HEAD <= bytes.length ? bytes.readUInt32LE(at) : 0);
    if (aligned(end) > bytes.length) {
      damaged++;
      break;
    }
    if (crc32(bytes.subarray(at + HEAD, end)) === bytes.readUInt32LE(at + 4)) {
      entries.push({
        vector: new Float32Array(bytes.buffer, at + HEAD, VECTOR_LENGTH),
        metadata: bytes.toString('utf8', at + HEAD + VECTOR_BYTES, end),
      });
    } else damaged++;
    at = aligned(end);
  }
  if (damaged) console.warn(`${basename(file)} is damaged: ${entries.length} entries could be read.`);
  return { entries, isWhole: !damaged };
}

/** Writes a temporary file first, which then replaces the old file. */
export function writeEntries(file: string, temporary: string, entries: readonly Entry[]): void {
  try {
    const handle = openSync(temporary, 'wx', 0o600);
    try {
      writeAll(handle, MARK);
      for (const entry of entries) writeAll(handle, recordOf(entry));
      fsyncSync(handle);
    } finally {
      closeSync(handle);
    }
    renameNow(temporary, file);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
  syncFolder(dirname(file));
}

export function appendEntries(file: string, entries: readonly Entry[]): void {
  const handle = openSync(file, 'a');
  const { size } = fstatSync(handle);
  try {
    for (const entry of entries) writeAll(handle, recordOf(entry));
    fsyncSync(handle);
  } catch (error) {
    ftruncateSync(handle, size);
    throw error;
  } finally {
    closeSync(handle);
  }
}

const aligned = (place: number) => Math.ceil(place / 4) * 4;

function recordOf({ vector, metadata }: Entry): Buffer {
  const text = Buffer.from(metadata);
  const end = HEAD + VECTOR_BYTES + text.length;
  const record = Buffer.alloc(aligned(end));
  record.set(new Uint8Array(vector.buffer, vector.byteOffset, VECTOR_BYTES), HEAD);
  record.set(text, HEAD + VECTOR_BYTES);
  record.writeUInt32LE(text.length);
  record.writeUInt32LE(crc32(record.subarray(HEAD, end)), 4);
  return record;
}

/** Reads the file into its own buffer, because the vectors refer to it. */
function readWhole(file: string): Buffer {
  const handle = openSync(file, 'r');
  try {
    const bytes = Buffer.from(new ArrayBuffer(fstatSync(handle).size));
    let read = 0;
    let more: number;
    do {
      more = readSync(handle, bytes, { offset: read });
      read += more;
    } while (more > 0 && read < bytes.length);
    return bytes.subarray(0, read);
  } finally {
    closeSync(handle);
  }
}

function writeAll(handle: number, bytes: Buffer): void {
  for (let written = 0; written < bytes.length; ) written += writeSync(handle, bytes, written);
}

function syncFolder(folder: string): void {
  if (process.platform === 'win32') return;
  const handle = openSync(folder, 'r');
  fsyncSync(handle);
  closeSync(handle);
}
