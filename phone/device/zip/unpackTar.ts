/*
 * Checks a file for the bzip2 signature, and unpacks a compressed tar archive into a folder that
 * it creates. Decompression feeds the tar reader in the background, while a loop takes one member
 * at a time, checks its type, name and size, and writes it before asking for the next. The written
 * files are synced before the final progress report.
 */
import { createWriteStream } from 'node:fs';
import { mkdir, open, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { extract, type Header } from 'tar-stream';
import { validateFileName } from 'yauzl';
import { ensureSpace } from '../shared/diskSpace.ts';
import { bunzip } from './bunzip.ts';
import { progress } from './progress.ts';
import { syncFiles, TOO_LARGE } from './unpack.ts';

/** Whether the file is compressed with bzip2. */
export async function isBzip2(path: string): Promise<boolean> {
  const file = await open(path);
  try {
    // A file shorter than three bytes leaves zeros in the buffer, so the comparison fails.
    const { buffer } = await file.read(Buffer.alloc(3), 0, 3, 0);
    return buffer.toString('latin1') === 'BZh';
  } finally {
    await file.close();
  }
}

/** Unpacks a ".tar.bz2" archive into a new folder. */
export async function unpackTar(
  path: string,
  folder: string,
  onProgress?: (fraction: number) => void,
  largest = Number.POSITIVE_INFINITY,
): Promise<void> {
  await mkdir(folder);
  const files = new Set<string>();
  const members = extract();
  let total = 0;
  // Not awaited here: the tar stream moves on only while the loop below consumes its members, so
  // waiting first would block both.
  const reading = pipeline(bunzip(path, progress((await stat(path)).size, onProgress)), members);
  try {
    for await (const member of members) {
      const target = join(folder, checkedName(member.header));
      const isFolder = member.header.type === 'directory';
      await mkdir(isFolder ? target : dirname(target), { recursive: true });
      if (isFolder) {
        member.resume();
        continue;
      }
      total += member.header.size ?? 0;
      // With a limit of 100, members of 60 and 50 bytes stop at 110, before the second file is
      // created.
      if (total > largest) throw new Error(TOO_LARGE);
      await ensureSpace(folder, member.header.size);
      await pipeline(member, createWriteStream(target));
      files.add(target);
    }
  } finally {
    // The error was already thrown by the loop above.
    await reading.catch(() => {});
  }
  await syncFiles(files);
  onProgress?.(1);
}

function checkedName({ name, type }: Header): string {
  if (type !== 'file' && type !== 'directory') throw new Error(`The archive holds a link: ${name}`);
  const problem = validateFileName(name);
  if (problem) throw new Error(problem);
  return name;
}
