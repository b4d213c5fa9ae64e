import { rm } from 'node:fs/promises';
import type { Zip } from '../ports/zip.ts';
import type { DeviceContext } from './context.ts';
import { missing, plainPath } from './shared/places.ts';
import { moveInto } from './zip/moveInto.ts';
import { pack } from './zip/pack.ts';
import { unpack } from './zip/unpack.ts';
import { isBzip2, unpackTar } from './zip/unpackTar.ts';

export function createZip({ places }: DeviceContext): Zip {
  return {
    async zip(folder, archive, onProgress, others = {}) {
      const from: Record<string, string> = { '': await places.real(folder) };
      for (const [name, other] of Object.entries(others)) from[`${name}/`] = await places.real(other);
      const target = await places.realBelowRoot(archive);
      const growing = places.growing();
      try {
        await pack(from, growing, target, onProgress);
        await places.settle(growing, target);
        onProgress?.(1);
      } catch (error) {
        await rm(growing, { force: true });
        throw missing(error, folder);
      }
      return plainPath(archive);
    },

    async unzip(archive, folder, onProgress, largest) {
      const from = await places.real(archive);
      const target = await places.real(folder);
      const growing = places.growing();
      try {
        await ((await isBzip2(from)) ? unpackTar : unpack)(from, growing, onProgress, largest);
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
