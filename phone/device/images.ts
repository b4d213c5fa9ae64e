import { randomUUID } from 'node:crypto';
import { copyFile, mkdir, readFile, writeFile } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import type { Images } from '../ports/images.ts';
import type { DeviceContext } from './context.ts';
import { smallCopies } from './images/smallCopies.ts';
import { AS_BROWSERS_READ } from './shared/asBrowsersRead.ts';
import { send } from './shared/outgoing.ts';
import { missing } from './shared/places.ts';
import type { SharedStorage } from './shared/sharedStorage.ts';
import { wholeBody } from './shared/wholeBody.ts';

const JPEG_QUALITY = 80;
/** The average needs no more than this of a picture's width and height. */
const SAMPLE_SIDE = 32;
const LONGEST_FETCH_MS = 20_000;
const LARGEST_PICTURE = 30_000_000;

/** Loaded when first needed: it brings a native library with it. */
const sharp = async () => (await import('sharp')).default;

export function createImages(context: DeviceContext, storage: SharedStorage): Images {
  const { places } = context;
  const colours = new Map<string, string>();

  return {
    // The page shows picker and camera; without one nobody chooses.
    pick: async () => ({ cancelled: true, files: [] }),
    take: async () => ({ cancelled: true, files: [] }),
    // The page shows it, and so it knows.
    isPicture: async () => true,
    async resize(path, longestSide) {
      const source = await readPicture(await places.realSource(path), path);
      const target = `/caches/resized/${randomUUID()}.jpg`;
      const real = await places.real(target);
      const growing = places.growing();
      const size = Math.max(1, Math.round(longestSide));
      const picture = await (await sharp())(source, AS_BROWSERS_READ)
        .autoOrient()
        .resize({ width: size, height: size, fit: 'inside', withoutEnlargement: true })
        .flatten({ background: '#ffffff' })
        .jpeg({ quality: JPEG_QUALITY })
        .toBuffer();
      await writeFile(growing, picture).catch((error) => {
        throw missing(error, target);
      });
      await mkdir(dirname(real), { recursive: true });
      await places.settle(growing, real);
      return target;
    },
    small: smallCopies(places),
    async averageColour(url, fallback, cacheKey) {
      const known = colours.get(cacheKey);
      if (known) return known;
      try {
        const isRemote = /^https?:/i.test(url);
        const picture = isRemote ? await fetchPicture(context, url) : await readFile(await places.realSource(url));
        const colour = await averageOf(picture);
        colours.set(cacheKey, colour);
        return colour;
      } catch (error) {
        console.warn(`The colour of a picture is unknown: ${(error as Error).message}`);
        return fallback;
      }
    },
    async saveToAlbum(path, album) {
      const source = await places.real(path);
      const growing = places.growing();
      await copyFile(source, growing).catch((error) => {
        throw missing(error, path);
      });
      await storage.save(`content://shared/${encodeURIComponent(album)}`, basename(source), growing);
    },
  };
}

/** Read first, so that a picture may replace itself and a missing one is told from a broken one. */
async function readPicture(real: string, path: string): Promise<Buffer> {
  return readFile(real).catch((error) => {
    throw missing(error, path);
  });
}

async function fetchPicture({ ownPorts }: DeviceContext, url: string): Promise<Buffer> {
  const answer = await send(ownPorts, { url, signal: AbortSignal.timeout(LONGEST_FETCH_MS) });
  if (!answer.ok) {
    answer.cancel();
    throw new Error(`${new URL(url).host} answered ${answer.status}`);
  }
  return wholeBody(answer, LARGEST_PICTURE);
}

/** Each point counts by how far it covers what is behind it. */
async function averageOf(picture: Uint8Array): Promise<string> {
  const points = await (await sharp())(picture, AS_BROWSERS_READ)
    .resize(SAMPLE_SIDE, SAMPLE_SIDE, { fit: 'fill' })
    .toColourspace('srgb')
    .ensureAlpha()
    .raw()
    .toBuffer();
  const sum = (weigh: (at: number) => number) => {
    let total = 0;
    for (let at = 0; at < points.length; at += 4) total += weigh(at);
    return total;
  };
  const coverAt = (at: number) => points[at + 3] ?? 0;
  const cover = sum(coverAt);
  if (!cover) throw new Error('It is fully transparent');
  const sums = [0, 1, 2].map((channel) => sum((at) => (points[at + channel] ?? 0) * coverAt(at)));
  return `#${sums
    .map((sum) =>
      Math.round(sum / cover)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`;
}
