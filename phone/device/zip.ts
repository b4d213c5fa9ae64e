import { createReadStream, createWriteStream } from 'node:fs';
import { readdir, rm } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { ZipFile } from 'yazl';
import type { Zip } from '../ports/zip.ts';
import type { DeviceContext } from './context.ts';
import { missing, plainPath } from './shared/places.ts';
import { moveInto } from './zip/moveInto.ts';
import { unpack } from './zip/unpack.ts';

/** Packing these again costs time and saves nothing. */
const PACKED = /\.(png|jpe?g|webp|gif|mp[34]|m4a|ogg|webm|zip|gz|gguf|onnx|safetensors)$/i;

const BLOCK = 1 << 18;

export function createZip({ places }: DeviceContext): Zip {
  return {
    async zip(folder, archive) {
      const from = await places.real(folder);
      const target = await places.realBelowRoot(archive);
      const growing = places.growing();
      try {
        await pack(from, growing, target);
        await places.settle(growing, target);
      } catch (error) {
        await rm(growing, { force: true });
        throw missing(error, folder);
      }
      return plainPath(archive);
    },

    async unzip(archive, folder, onProgress) {
      const from = await places.real(archive);
      const target = await places.real(folder);
      const growing = places.growing();
      try {
        await unpack(from, growing, onProgress);
        await moveInto(growing, target, places.growing());
      } catch (error) {
        throw missing(error, archive);
      } finally {
        await rm(growing, { recursive: true, force: true });
      }
      return plainPath(folder);
    },
  };
}

async function pack(folder: string, growing: string, target: string): Promise<void> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const zip = new ZipFile();
  const output = zip.outputStream as Readable;
  // What fails while files are read is told by the archive alone, not by its stream.
  zip.on('error', (error: Error) => output.destroy(error));
  for (const entry of entries) {
    const path = join(entry.parentPath, entry.name);
    const name = relative(folder, path).split(sep).join('/');
    if (path === target) continue;
    if (entry.isFile()) {
      zip.addReadStreamLazy(name, { compress: !PACKED.test(name) }, (give) => {
        const content = createReadStream(path, { highWaterMark: BLOCK });
        content.on('error', (error) => zip.emit('error', error));
        give(null, content);
      });
    }
    if (entry.isDirectory()) zip.addEmptyDirectory(name);
  }
  zip.end();
  await pipeline(output, createWriteStream(growing));
}
