/*
 * Checks the native utilities on pictures that sharp makes on the spot, and on the log. PNG
 * results are walked chunk by chunk, which shows the order, the number and the checksums of the
 * texts. The log test sends lines from the device and the page and then looks at the file.
 */
import { crc32 } from 'node:zlib';
import sharp from 'sharp';
import { describe, expect, it, vi } from 'vitest';
import type { VeyraNativeUtilsPageSide } from '../ports/pageSide.ts';
import { phone } from '../ports/phone.ts';
import { modifyOrInsertPNGtEXtChunk } from '../ports/png.ts';

const { VeyraNativeUtils: utils, files } = phone;
const red = { create: { width: 8, height: 4, channels: 3, background: '#ff0000' } } as const;

/** Every text of a PNG, each with a right checksum. */
function textsOf(png: Buffer): string[] {
  const texts: string[] = [];
  // Chunks begin after the 8 bytes of the signature. Each has 12 bytes besides its data: length,
  // type and checksum. The first one, with 13 bytes of data, starts at 8, so the next starts at
  // 33.
  for (let at = 8; at < png.length; at += png.readUInt32BE(at) + 12) {
    // Type and data without the length, which is what the checksum covers.
    const body = png.subarray(at + 4, at + 8 + png.readUInt32BE(at));
    expect(png.readUInt32BE(at + 4 + body.length)).toBe(crc32(body));
    if (body.toString('latin1', 0, 4) === 'tEXt') texts.push(body.toString('latin1', 4).replace('\0', ': '));
  }
  return texts;
}

describe('text in a PNG', () => {
  it('replaces the first of its keyword, drops the others and keeps the rest', async () => {
    const plain = await sharp(red).png().toBuffer();
    const named = Buffer.from(
      modifyOrInsertPNGtEXtChunk(modifyOrInsertPNGtEXtChunk(plain, 'chara', 'old'), 'other', 'stays'),
    );
    // The end chunk takes the last 12 bytes and new texts go right before it. This slice is
    // therefore exactly the two added chunks.
    const chunk = named.subarray(plain.length - 12, named.length - 12);
    const twice = Buffer.concat([named.subarray(0, -12), chunk, named.subarray(-12)]);
    expect(textsOf(twice)).toEqual(['chara: old', 'other: stays', 'chara: old', 'other: stays']);

    await files.writeBytes('/temporary/card.png', twice);
    await utils.modifyPngTextChunk('file:///temporary/card.png', '/temporary/new.png', 'chara', 'bmV3');
    const written = Buffer.from(await files.readBytes('/temporary/new.png'));
    // The new text takes the place of the first `chara` and the second is gone, while `other`
    // remains twice.
    expect(textsOf(written)).toEqual(['chara: bmV3', 'other: stays', 'other: stays']);
    expect(await sharp(written).raw().toBuffer()).toEqual(await sharp(plain).raw().toBuffer());
  });

  it('refuses what is no whole PNG', async () => {
    const png = await sharp(red).png().toBuffer();
    // Without its last 12 bytes the file lacks the whole end chunk; without the last 4, only that
    // chunk's checksum.
    for (const [bytes, message] of [
      [png.subarray(0, png.length / 2), 'IEND chunk not found'],
      [png.subarray(0, -12), 'IEND chunk not found'],
      [png.subarray(0, -4), 'cut short'],
      [await sharp(red).jpeg().toBuffer(), 'not a PNG'],
      [Buffer.alloc(0), 'not a PNG'],
    ] as const) {
      expect(() => modifyOrInsertPNGtEXtChunk(bytes, 'chara', 'x')).toThrow(message);
    }
    await expect(utils.modifyPngTextChunk('/temporary/none.png', '/temporary/x.png', 'a', 'b')).rejects.toThrow(
      'does not exist',
    );
  });
});

it('turns a JPEG into a PNG that stands upright', async () => {
  await files.writeBytes('/temporary/a.jpg', await sharp(red).withMetadata({ orientation: 6 }).jpeg().toBuffer());
  await utils.convertJPG2PNG('file:///temporary/a.jpg', '/temporary/a.png');
  const { format, width, height } = await sharp(await files.readBytes('/temporary/a.png')).metadata();
  // Orientation 6 asks for a quarter turn, so 8 by 4 becomes 4 by 8.
  expect([format, width, height]).toEqual(['png', 4, 8]);
});

it('writes the output of both halves to a file, without secrets', async () => {
  const page = utils as unknown as VeyraNativeUtilsPageSide;
  await page.log(['too early']);
  await utils.startLogCat();
  // A second start must not record lines twice, hence the single match for "answer 42" below.
  await utils.startLogCat();
  console.info('answer %d', 42, { apiKey: 'abc123', authorization: 'Bearer abcdefghijkl' });
  await page.log(['from the page: token=geheim']);
  // The lines reach the file with a delay, so the test waits for the last one before it reads the
  // rest.
  await vi.waitFor(async () => expect(await files.readText('/caches/logcat.txt')).toContain('from the page'), 3000);
  const text = await files.readText('/caches/logcat.txt');
  expect(text.match(/answer 42/g)).toHaveLength(1);
  expect(text).not.toMatch(/too early|abc123|abcdefghijkl|geheim/);
});
