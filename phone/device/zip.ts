/*
 * Zips and unzips folders by way of temporary paths, so the target is touched only after the slow
 * work has succeeded. Paths are resolved first, then `pack` or one of the two unpackers fills the
 * temporary path, and a final step moves the result into place. Errors go through `fileError` with
 * the path the caller gave.
 */
import { rm } from 'node:fs/promises';
import type { Zip } from '../ports/zip.ts';
import type { DeviceContext } from './context.ts';
import { fileError, normalisePath } from './shared/AppPaths.ts';
import { moveInto } from './zip/moveInto.ts';
import { pack } from './zip/pack.ts';
import { unpack } from './zip/unpack.ts';
import { isBzip2, unpackTar } from './zip/unpackTar.ts';

export function createZip({ appPaths }: DeviceContext): Zip {
  return {
    async zip(folder, archive, onProgress, others = {}) {
      const from: Record<string, string> = { '': await appPaths.real(folder) };
      // The slash makes the name a folder in the archive: a file "a.txt" of the folder given as
      // "extra" becomes "extra/a.txt".
      for (const [name, other] of Object.entries(others)) from[`${name}/`] = await appPaths.real(other);
      const target = await appPaths.realBelowRoot(archive);
      const temporary = appPaths.temporary();
      try {
        await pack(from, temporary, target, onProgress);
        await appPaths.commit(temporary, target);
        onProgress?.(1);
      } catch (error) {
        await rm(temporary, { force: true });
        throw fileError(error, folder);
      }
      return normalisePath(archive);
    },

    async unzip(archive, folder, onProgress, largest, letters) {
      const from = await appPaths.real(archive);
      const target = await appPaths.real(folder);
      const temporary = appPaths.temporary();
      try {
        await ((await isBzip2(from)) ? unpackTar : unpack)(from, temporary, onProgress, largest, letters);
        await moveInto(temporary, target, appPaths.temporary());
      } catch (error) {
        throw fileError(error, archive);
      } finally {
        // Needed after success as well: when the target already exists, only the contents are
        // moved and the temporary folder stays behind.
        await rm(temporary, { recursive: true, force: true });
      }
      return normalisePath(folder);
    },
  };
}
