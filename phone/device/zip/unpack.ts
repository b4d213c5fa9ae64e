/*
 * Unpacks a zip archive into a new folder and trusts neither its names nor its sizes. The whole
 * list is read and checked before the folder is created, then files are written side by side,
 * compared with their checksums and synced. An error leaves the partial folder behind, so the
 * caller has to delete it.
 */
import { mkdir, open } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { crc32 } from 'node:zlib';
import { type Entry, fromRandomAccessReaderPromise } from 'yauzl';
import type { OldLetters } from '../../ports/zip.ts';
import { ensureSpace } from '../shared/diskSpace.ts';
import { ArchiveFile } from './ArchiveFile.ts';
import { type Archive, checkMembers, contentOf, nameOf } from './members.ts';
import { progress } from './progress.ts';

const UNPACKED_AT_ONCE = 8;
const SYNCED_AT_ONCE = 16;

export const TOO_LARGE = 'The archive holds too much';

/** Checks the names in an archive, then unpacks it into a new folder. */
export async function unpack(
  path: string,
  folder: string,
  onProgress?: (fraction: number) => void,
  largest = Number.POSITIVE_INFINITY,
  letters: OldLetters = 'cp437',
): Promise<void> {
  const handle = await open(path);
  try {
    const file = new ArchiveFile(handle);
    // Names stay raw bytes, because `nameOf` chooses their encoding. The file is still read after
    // the list has ended, so it is closed below and not by the reader.
    const zip = await fromRandomAccessReaderPromise(file, (await handle.stat()).size, {
      autoClose: false,
      decodeStrings: false,
    });
    const entries: Entry[] = [];
    for await (const entry of zip.eachEntry()) entries.push(Object.assign(entry, { fileName: nameOf(entry, letters) }));
    // Must follow the renaming above, as it checks the decoded names, which later become paths.
    checkMembers(entries);
    const total = entries.reduce((sum, entry) => sum + entry.uncompressedSize, 0);
    // These are the sizes the archive claims. The limit holds because `unpackFile` stops at the
    // claimed size.
    if (total > largest) throw new Error(TOO_LARGE);
    // Fails if the folder exists, so unpacked files don't mix with older ones.
    await mkdir(folder);
    await ensureSpace(folder, total);
    const files = await unpackAll({ path, zip, file }, entries, folder, progress(total, onProgress));
    await syncFiles(files);
    onProgress?.(1);
  } finally {
    await handle.close();
  }
}

/** Returns the paths of the files. */
async function unpackAll(
  archive: Archive,
  entries: Entry[],
  folder: string,
  onBytes: (bytes: number) => void,
): Promise<string[]> {
  const folders = new Set<string>();
  // If a name occurs twice, the last file counts.
  const files = new Map<string, Entry>();
  for (const entry of entries) {
    const path = join(folder, entry.fileName);
    const isFolder = entry.fileName.endsWith('/');
    // "a/b/" gives the folder "a/b", and "a/c.txt" gives "a", so parents are made even when the
    // archive doesn't list them.
    folders.add(isFolder ? path.slice(0, -1) : dirname(path));
    if (!isFolder) files.set(path, entry);
  }
  for (const path of folders) await mkdir(path, { recursive: true });
  await sideBySide(files, UNPACKED_AT_ONCE, async ([path, entry]) => {
    await unpackFile(await contentOf(archive, entry), entry, path, onBytes);
  });
  return [...files.keys()];
}

async function unpackFile(
  content: AsyncIterable<Buffer> | Buffer[],
  entry: Entry,
  path: string,
  onBytes: (bytes: number) => void,
): Promise<void> {
  // "wx" refuses an existing file, for example when the file system treats two different names as
  // the same.
  const file = await open(path, 'wx');
  try {
    let sum = 0;
    let size = 0;
    for await (const bytes of content) {
      sum = crc32(bytes, sum);
      size += bytes.length;
      // Leaves before writing the surplus. The size then differs from the claimed one, so the
      // check below throws.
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

/** Syncs all files at the end and in parallel, which is faster. */
export const syncFiles = (paths: Iterable<string>) => sideBySide(paths, SYNCED_AT_ONCE, sync);

async function sync(path: string): Promise<void> {
  const file = await open(path, 'r+');
  await file.datasync().finally(() => file.close());
}

/** Waits until all work has ended, even after an error, so that the files can then be deleted. */
async function sideBySide<Item>(
  items: Iterable<Item>,
  atOnce: number,
  work: (item: Item) => Promise<void>,
): Promise<void> {
  // One iterator for all workers: with 20 items and 8 workers, the ninth item starts as soon as
  // one of the first eight ends.
  const queue = [...items].values();
  let failure: { error: unknown } | undefined;
  const next = async () => {
    for (const item of queue) {
      if (failure) return;
      await work(item).catch((error) => {
        // Keeps the first error. The wrapping object marks a failure even if the thrown value is
        // undefined.
        failure ??= { error };
      });
    }
  };
  await Promise.all(Array.from({ length: atOnce }, next));
  if (failure) throw failure.error;
}
