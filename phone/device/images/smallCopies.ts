import { mkdir, readdir, rm, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { inTurn } from '../../ports/inTurn.ts';
import type { Path } from '../../ports/paths.ts';
import { type AppPaths, fileError, normalisePath } from '../shared/AppPaths.ts';
import { LENIENT } from '../shared/imageOptions.ts';

const FOLDER = '/caches/small-pictures';

/** The folder with the thumbnails of a picture, or of all pictures in a folder. Deleted with them. */
export const smallCopiesOf = (path: Path): Path => FOLDER + normalisePath(path);

/** Pictures that are at most this much larger than needed are used directly. */
const HARDLY_LARGER = 1.5;
/** Resizing blocks Node's thread pool, which file access needs too. */
const AT_ONCE = 2;

/** Thumbnails for lists. Each is created once, and again when its picture changes. */
export function smallCopies(appPaths: AppPaths): (path: Path, side: number) => Promise<Path> {
  const underWay = new Map<string, Promise<Path>>();
  let next = 0;
  deleteNameless(appPaths).catch(console.warn);

  const make = async (path: Path, real: string, target: Path, side: number): Promise<Path> => {
    const copy = await appPaths.real(target);
    if (await stat(copy).catch(() => undefined)) return target;
    await deleteOutdated(copy);
    const { default: sharp } = await import('sharp');
    // Otherwise the library keeps files open, and Windows can't delete or replace open files.
    sharp.cache(false);
    const { width, height } = await sharp(real).metadata();
    if (Math.min(width, height) <= side * HARDLY_LARGER) return path;
    return inTurn(`small picture ${next++ % AT_ONCE}`, async () => {
      const temporary = appPaths.temporary();
      await sharp(real, LENIENT)
        .autoOrient()
        .resize({ width: side, height: side, fit: 'outside' })
        .webp()
        .toFile(temporary);
      await mkdir(dirname(copy), { recursive: true });
      await appPaths.commit(temporary, copy);
      // The picture was deleted meanwhile.
      if (!(await stat(real).catch(() => undefined))) await rm(dirname(copy), { recursive: true, force: true });
      return target;
    });
  };

  return async (path, side) => {
    const real = await appPaths.real(path);
    const { mtimeMs, size } = await stat(real).catch((error) => {
      throw fileError(error, path);
    });
    const target = `${smallCopiesOf(path)}/${Math.round(mtimeMs)}-${size}-${side}.webp`;
    const making = underWay.get(target) ?? make(path, real, target, side).finally(() => underWay.delete(target));
    underWay.set(target, making);
    // Falls back to the original picture.
    return making.catch(() => path);
  };
}

/** Deletes the thumbnails of earlier pictures in the same file. */
async function deleteOutdated(copy: string): Promise<void> {
  const folder = dirname(copy);
  const state = basename(copy).replace(/[^-]+$/, '');
  for (const name of await readdir(folder).catch(() => [])) {
    if (!name.startsWith(state)) await rm(join(folder, name), { force: true });
  }
}

/** Earlier versions named thumbnails so that nobody could tell to which picture they belong. */
async function deleteNameless(appPaths: AppPaths): Promise<void> {
  const folder = await appPaths.real(FOLDER);
  for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
    if (entry.isFile()) await rm(join(folder, entry.name), { force: true });
  }
}
