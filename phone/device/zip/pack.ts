/*
 * Streams the files of one or more folders into a new zip archive. The folders are listed first,
 * then each file is queued and opened only when its turn comes, and the output is piped to disk.
 * Bytes are counted as they are read, against a total that is worked out beforehand if progress is
 * wanted.
 */
import { createReadStream, createWriteStream } from 'node:fs';
import { lstat, readdir } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { ZipFile } from 'yazl';
import { progress } from './progress.ts';

/** File types that are already compressed. */
const PACKED = /\.(png|jpe?g|webp|gif|mp[34]|m4a|ogg|webm|zip|gz|gguf|onnx|safetensors)$/i;

const BLOCK = 1 << 18;
const LOOKED_AT_AT_ONCE = 64;

/**
 * Packs folders into a new archive. The keys are the prefixes of the names in the archive. Leaves out `target`, the
 * archive itself.
 */
export async function pack(
  folders: Record<string, string>,
  archive: string,
  target: string,
  onProgress?: (fraction: number) => void,
  compresses = true,
): Promise<void> {
  const found = await Promise.all(Object.entries(folders).map(([start, folder]) => entriesOf(folder, start)));
  // An archive from an earlier run may lie inside the packed folder and would otherwise be packed
  // into its successor.
  const entries = found.flat().filter(({ path }) => path !== target);
  const files = entries.filter(({ entry }) => entry.isFile()).map(({ path }) => path);
  const onBytes = progress(onProgress ? await sizeOfAll(files) : 0, onProgress);
  const zip = new ZipFile();
  const output = zip.outputStream as Readable;
  // Errors while reading files are reported by the archive, not by its stream.
  zip.on('error', (error: Error) => output.destroy(error));
  for (const start of Object.keys(folders)) if (start) zip.addEmptyDirectory(start);
  // Links and other special entries are neither files nor directories here, so they are left out.
  for (const { entry, path, name } of entries) {
    if (entry.isFile()) {
      // Opening lazily keeps a folder with thousands of files from using up the file handles.
      zip.addReadStreamLazy(name, { compress: compresses && !PACKED.test(name) }, (give) => {
        const content = createReadStream(path, { highWaterMark: BLOCK });
        content.on('error', (error) => zip.emit('error', error));
        content.on('data', (bytes) => onBytes(bytes.length));
        give(null, content);
      });
    }
    if (entry.isDirectory()) zip.addEmptyDirectory(name);
  }
  zip.end();
  await pipeline(output, createWriteStream(archive));
}

async function entriesOf(folder: string, start: string) {
  const found = await readdir(folder, { recursive: true, withFileTypes: true });
  return found.map((entry) => {
    const path = join(entry.parentPath, entry.name);
    // With `start` "extra/", the file "b/c.txt" below the folder is named "extra/b/c.txt". Names
    // in a zip use "/" on each system.
    return { entry, path, name: start + relative(folder, path).split(sep).join('/') };
  });
}

async function sizeOfAll(paths: string[]): Promise<number> {
  // The workers share this iterator, so each path is taken once.
  const queue = paths.values();
  let sum = 0;
  const work = async () => {
    for (const path of queue) {
      const { size } = await lstat(path);
      // Added in a step of its own, because `sum += (await …).size` would read `sum` before
      // waiting and lose what other workers add.
      sum += size;
    }
  };
  await Promise.all(Array.from({ length: LOOKED_AT_AT_ONCE }, work));
  return sum;
}
