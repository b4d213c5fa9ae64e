import { createReadStream } from 'node:fs';
import { mkdir, open } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream';
import { constants, crc32, createInflateRaw } from 'node:zlib';
import { type Entry, openPromise, type ZipFile } from 'yauzl';
import { ensureSpace } from '../shared/diskSpace.ts';

const PROGRESS_EVERY_MS = 100;
const BLOCK = 1 << 20;
const INFLATED_BLOCK = 1 << 18;
const SYNCED_AT_ONCE = 16;

const STORED = 0;
const DEFLATED = 8;
const UNIX = 3;
const FILE_TYPE = 0o170000;
const PLAIN_TYPES = [0, 0o100000, 0o040000];

/** Unpacks an archive into a folder that doesn't exist yet, after a look at every name in it. */
export async function unpack(archive: string, folder: string, onProgress?: (fraction: number) => void): Promise<void> {
  const zip = await openPromise(archive, { autoClose: false });
  try {
    const entries: Entry[] = [];
    for await (const entry of zip.eachEntry()) entries.push(checked(entry));
    const total = entries.reduce((sum, entry) => sum + entry.uncompressedSize, 0);
    await mkdir(folder);
    await ensureSpace(folder, total);
    const onBytes = progress(total, onProgress);
    const files: string[] = [];
    for (const entry of entries) {
      const path = join(folder, entry.fileName);
      if (entry.fileName.endsWith('/')) {
        await mkdir(path, { recursive: true });
      } else {
        await mkdir(dirname(path), { recursive: true });
        await unpackFile(await contentOf(archive, zip, entry), entry, path, onBytes);
        files.push(path);
      }
    }
    await syncAll(files);
    onProgress?.(1);
  } finally {
    zip.close();
  }
}

/** Names that lead outside have failed before: the reader refuses them. */
function checked(entry: Entry): Entry {
  const isUnix = entry.versionMadeBy >> 8 === UNIX;
  const type = (entry.externalFileAttributes >>> 16) & FILE_TYPE;
  if (isUnix && !PLAIN_TYPES.includes(type)) throw new Error(`The archive holds a link: ${entry.fileName}`);
  if (entry.isEncrypted()) throw new Error('The archive is protected by a password');
  if (![STORED, DEFLATED].includes(entry.compressionMethod)) throw new Error('The archive is packed in an unknown way');
  return entry;
}

/** In larger blocks than the reader's own streams give, which take several times as long. */
async function contentOf(archive: string, zip: ZipFile, entry: Entry): Promise<AsyncIterable<Buffer>> {
  if (entry.compressedSize === 0) return empty();
  const { fileDataStart: start } = await zip.readLocalFileHeaderPromise(entry, { minimal: true });
  const end = start + entry.compressedSize - 1;
  const packed = createReadStream(archive, { start, end, highWaterMark: BLOCK });
  if (entry.compressionMethod === STORED) return packed;
  const chunkSize = Math.min(Math.max(entry.uncompressedSize, constants.Z_MIN_CHUNK), INFLATED_BLOCK);
  return pipeline(packed, createInflateRaw({ chunkSize }), () => {});
}

async function* empty(): AsyncGenerator<Buffer> {}

async function unpackFile(
  content: AsyncIterable<Buffer>,
  entry: Entry,
  path: string,
  onBytes: (bytes: number) => void,
): Promise<void> {
  const file = await open(path, 'w');
  try {
    let sum = 0;
    let size = 0;
    for await (const bytes of content) {
      sum = crc32(bytes, sum);
      size += bytes.length;
      if (size > entry.uncompressedSize) break;
      await file.appendFile(bytes);
      onBytes(bytes.length);
    }
    if (sum !== entry.crc32 || size !== entry.uncompressedSize) {
      throw new Error(`The archive is damaged: ${entry.fileName}`);
    }
  } finally {
    await file.close();
  }
}

function progress(total: number, onProgress?: (fraction: number) => void): (bytes: number) => void {
  let done = 0;
  let told = 0;
  return (bytes) => {
    done += bytes;
    // The end is told once everything is on disk.
    if (!onProgress || done >= total || Date.now() - told < PROGRESS_EVERY_MS) return;
    told = Date.now();
    onProgress(done / total);
  };
}

/** At the end and side by side: the disk then writes them in one go. */
async function syncAll(files: string[]): Promise<void> {
  const queue = files.values();
  const work = async () => {
    for (const path of queue) {
      const file = await open(path, 'r+');
      await file.datasync().finally(() => file.close());
    }
  };
  await Promise.all(Array.from({ length: SYNCED_AT_ONCE }, work));
}
