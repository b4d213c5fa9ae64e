/*
 * Enlarges a picture by running overlapping pieces of it through a converted ncnn network and
 * assembling the results in one buffer, which is saved as a JPEG at the end. The size is checked
 * before the model is loaded and the buffer allocated. The tiles themselves don't overlap, only
 * their margins do, so each pixel of the result is written once.
 */
import { InferenceSession, Tensor } from 'onnxruntime-node';
import sharp from 'sharp';
import { LENIENT } from '../shared/imageOptions.ts';
import { type ReadNetwork, readNcnn } from './readNcnn.ts';

export interface EnlargeOrder {
  source: string;
  /** Path of the JPEG. */
  target: string;
  paramFile: string;
  binFile: string;
  threads: number;
}

const TIMES = 4;
/** The picture is processed in tiles. Each includes a margin of its surroundings to avoid visible seams. */
const TILE = 192;
/**
 * An inner tile of 192 pixels is read as 216 and comes back as 864, of which the middle 768 are
 * kept.
 */
const AROUND = 12;
const COLOURS = 3;
const JPEG_QUALITY = 92;
const LONGEST_JPEG = 65_500;
/** The maximum size of a typed array. */
const MOST_BYTES = 2 ** 32 - 1;

/** A part of the picture, in pixels. */
interface Area {
  /**
   * `right` and `bottom` lie just outside the area. With its margin, an area can start below 0 or
   * end beyond the picture.
   */
  left: number;
  top: number;
  right: number;
  bottom: number;
}

interface Points {
  data: Uint8Array;
  width: number;
  height: number;
}

/** Makes a picture four times as wide and high. */
export async function enlargePicture(order: EnlargeOrder, onProgress: (fraction: number) => unknown): Promise<void> {
  const small = await readPoints(order.source);
  const { width, height } = small;
  const bytes = width * height * TIMES ** 2 * COLOURS;
  // The longer side may have up to 16,375 pixels, as 4 times that is 65,500. The bytes limit the
  // area too: 10,000 x 8,000 needs 3.84 billion and passes, 10,000 x 9,000 needs 4.32 billion and
  // doesn't.
  if (Math.max(width, height) * TIMES > LONGEST_JPEG || bytes > MOST_BYTES) {
    throw new Error('This picture is too large to be enlarged.');
  }
  const network = await readNcnn(order.paramFile, order.binFile);
  const session = await InferenceSession.create(network.model, {
    intraOpNumThreads: order.threads,
    logSeverityLevel: 4,
  });
  const large: Points = {
    data: new Uint8Array(bytes),
    width: width * TIMES,
    height: height * TIMES,
  };
  const tiles = tilesOf(small);
  for (const [i, tile] of tiles.entries()) {
    await enlargeTile(session, network, small, large, tile);
    // Awaited, so a slow receiver delays the next tile.
    await onProgress((i + 1) / tiles.length);
  }
  const raw = { width: large.width, height: large.height, channels: COLOURS } as const;
  // The limit on input pixels is lifted because large results exceed the default of sharp.
  await sharp(large.data, { raw, limitInputPixels: false }).jpeg({ quality: JPEG_QUALITY }).toFile(order.target);
}

async function readPoints(file: string): Promise<Points> {
  // Raw pixels carry no orientation, so it is applied here. Flattening and sRGB leave three
  // channels even for transparent or grey pictures, which the index calculations below rely on.
  const picture = sharp(file, LENIENT).autoOrient().flatten({ background: 'white' }).toColourspace('srgb');
  const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true });
  return { data, width: info.width, height: info.height };
}

function tilesOf({ width, height }: Points): Area[] {
  const tiles: Area[] = [];
  for (let top = 0; top < height; top += TILE) {
    for (let left = 0; left < width; left += TILE) {
      // Tiles at the right and bottom may be smaller: a width of 400 gives 0–192, 192–384 and
      // 384–400.
      tiles.push({ left, top, right: Math.min(width, left + TILE), bottom: Math.min(height, top + TILE) });
    }
  }
  return tiles;
}

async function enlargeTile(
  session: InferenceSession,
  { input, output }: ReadNetwork,
  small: Points,
  large: Points,
  tile: Area,
): Promise<void> {
  const seen: Area = {
    left: tile.left - AROUND,
    top: tile.top - AROUND,
    right: tile.right + AROUND,
    bottom: tile.bottom + AROUND,
  };
  const shape = [1, COLOURS, seen.bottom - seen.top, seen.right - seen.left];
  const result = (await session.run({ [input]: new Tensor('float32', planesOf(small, seen), shape) }))[
    output
  ] as Tensor;
  // Checked before copying, because `place` calculates its positions from this size. A network
  // that only doubles would return a width of 432 instead of 864.
  if (result.dims[3] !== (shape[3] as number) * TIMES)
    throw new Error(`The upscaler model doesn't enlarge ${TIMES} times.`);
  place(result.data as Float32Array, seen, large, tile);
}

/** One plane per colour with values from 0 to 1. Pixels outside the picture repeat its edge. */
function planesOf({ data, width, height }: Points, { left, top, right, bottom }: Area): Float32Array {
  const planes = new Float32Array(COLOURS * (right - left) * (bottom - top));
  let at = 0;
  for (let colour = 0; colour < COLOURS; colour++) {
    for (let y = top; y < bottom; y++) {
      // Rows are clamped like the columns below: row -12 reads row 0.
      const row = Math.max(0, Math.min(height - 1, y)) * width;
      for (let x = left; x < right; x++) {
        const point = row + Math.max(0, Math.min(width - 1, x));
        planes[at++] = (data[point * COLOURS + colour] as number) / 255;
      }
    }
  }
  return planes;
}

/** Copies the tile without its margin into the large picture. */
function place(planes: Float32Array, seen: Area, { data, width }: Points, tile: Area): void {
  const seenWidth = (seen.right - seen.left) * TIMES;
  const plane = seenWidth * (seen.bottom - seen.top) * TIMES;
  for (let y = tile.top * TIMES; y < tile.bottom * TIMES; y++) {
    // Lets `row + x` use the x of the large picture. For the tile at left 192, top 0, the margin
    // starts at 180 and -12: y = 0 gives 48 * 864 - 720, and x = 768 then lands in column 48 of
    // row 48, just inside the margin.
    const row = (y - seen.top * TIMES) * seenWidth - seen.left * TIMES;
    for (let x = tile.left * TIMES; x < tile.right * TIMES; x++) {
      for (let colour = 0; colour < COLOURS; colour++) {
        const value = Math.round((planes[colour * plane + row + x] as number) * 255);
        // Networks can overshoot the range from 0 to 1, and a `Uint8Array` wraps around: 256 would
        // turn from white to black.
        data[(y * width + x) * COLOURS + colour] = Math.max(0, Math.min(255, value));
      }
    }
  }
}
