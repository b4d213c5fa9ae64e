import { createHash } from 'node:crypto';
import { mkdir, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { inTurn } from '../../ports/inTurn.ts';
import type { Path } from '../../ports/paths.ts';
import { type AppPaths, fileError } from '../shared/AppPaths.ts';
import { LENIENT } from '../shared/imageOptions.ts';

const FOLDER = '/caches/small-pictures';
/** Pictures that are at most this much larger than needed are used directly. */
const HARDLY_LARGER = 1.5;
/** Resizing blocks Node's thread pool, which file access needs too. */
const AT_ONCE = 2;

/** Thumbnails for lists. Each is created once, and again when its picture changes. */
export function smallCopies(appPaths: AppPaths): (path: Path, side: number) => Promise<Path> {
  const underWay = new Map<string, Promise<Path>>();
  let next = 0;

  const make = async (path: Path, real: string, target: Path, side: number): Promise<Path> => {
    const copy = await appPaths.real(target);
    if (await stat(copy).catch(() => undefined)) return target;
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
      return target;
    });
  };

  return async (path, side) => {
    const real = await appPaths.realSource(path);
    const { mtimeMs, size } = await stat(real).catch((error) => {
      throw fileError(error, path);
    });
    const state = createHash('sha256').update(`${real} ${mtimeMs} ${size} ${side}`).digest('hex');
    const target = `${FOLDER}/${state}.webp`;
    const making = underWay.get(target) ?? make(path, real, target, side).finally(() => underWay.delete(target));
    underWay.set(target, making);
    // Falls back to the original picture.
    return making.catch(() => path);
  };
}
