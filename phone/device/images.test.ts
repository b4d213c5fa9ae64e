import { readdir } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import sharp from 'sharp';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { device } from '../../tests/support/testDevice.ts';
import { phone } from '../ports/phone.ts';
import { modifyOrInsertPNGtEXtChunk } from '../ports/png.ts';

const { control, files, images } = phone;

describe('images', () => {
  let photo: Buffer;
  const server = createServer((request, response) => {
    if (request.url === '/a.jpg') response.end(photo);
    else response.writeHead(404).end();
  });
  let address: string;
  beforeAll(async () => {
    photo = await sharp({ create: { width: 400, height: 200, channels: 3, background: '#336699' } })
      .withMetadata({ orientation: 6 })
      .jpeg()
      .toBuffer();
    await files.writeBytes('/temporary/photo.jpg', photo);
    await new Promise<void>((resolve) => {
      server.listen(0, '127.0.0.1', resolve);
    });
    address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  });
  afterAll(() => {
    server.close();
  });

  it.each([
    [100, 50, 100],
    [9999, 200, 400],
  ])('shrink to %i and are never enlarged', async (side, width, height) => {
    const copy = await sharp(await files.readBytes(await images.resize('/temporary/photo.jpg', side))).metadata();
    expect(copy).toMatchObject({ format: 'jpeg', width, height });
    expect([copy.exif, copy.orientation]).toEqual([undefined, undefined]);
  });

  it('are read with the faults that cameras make, and as far as they go', async () => {
    const head = photo.indexOf(Buffer.from([0xff, 0xda]));
    const odd = Buffer.from(photo);
    // Some cameras leave these at zero.
    odd.fill(0, head + 2 + odd.readUInt16BE(head + 2) - 3, head + 2 + odd.readUInt16BE(head + 2));
    for (const faulty of [odd, photo.subarray(0, photo.length - 30)]) {
      await files.writeBytes('/temporary/faulty.jpg', faulty);
      const copy = await files.readBytes(await images.resize('/temporary/faulty.jpg', 100));
      expect(await sharp(copy).metadata()).toMatchObject({ width: 50, height: 100 });
    }
  });

  it.each(['jpeg', 'png', 'webp'] as const)('are drawn again without who, where and when: %s', async (format) => {
    const names = { IFD0: { Artist: 'Mary Owner', DateTime: '2026:05:04 12:00:00' } };
    const place = { IFD3: { GPSLatitudeRef: 'N', GPSLatitude: '52/1 31/1 0/1' } };
    const taken = await sharp(photo)
      .withMetadata({ orientation: 6 })
      .withExifMerge({ ...names, ...place })
      .toFormat(format)
      .toBuffer();
    const named = format === 'png' ? Buffer.from(modifyOrInsertPNGtEXtChunk(taken, 'Author', 'Mary Owner')) : taken;
    expect([named.includes('Mary Owner'), (await sharp(named).metadata()).orientation]).toEqual([true, 6]);
    await files.writeBytes('/temporary/Mary.photo', named);
    const path = await images.withoutMetadata('file:///temporary/Mary.photo');
    expect(path).toMatch(new RegExp(`^/caches/resized/[0-9a-f-]+\\.${format}$`));
    const drawn = Buffer.from(await files.readBytes(path));
    expect(drawn.includes('Mary')).toBe(false);
    const facts = await sharp(drawn).metadata();
    expect(facts).toMatchObject({ format, width: 200, height: 400 });
    expect([facts.exif, facts.xmp, facts.icc, facts.comments]).toEqual(Array(4).fill(undefined));
  });

  it('that move go on moving when they are drawn again', async () => {
    const frame = (background: string) => ({ create: { width: 8, height: 8, channels: 3 as const, background } });
    const frames = ['#f00', '#00f'].map((colour) => sharp(frame(colour)).png().toBuffer());
    const moving = await sharp(await Promise.all(frames), { join: { animated: true } })
      .gif()
      .toBuffer();
    await files.writeBytes('/temporary/moving.gif', moving);
    const drawn = await files.readBytes(await images.withoutMetadata('/temporary/moving.gif'));
    expect(await sharp(drawn).metadata()).toMatchObject({ format: 'gif', pages: 2 });
  });

  it('have a small copy for lists, which follows them and keeps their holes', async () => {
    const write = async (side: number, alpha: number) => {
      const background = { r: 200, g: 0, b: 0, alpha };
      const create = { width: side * 2, height: side, channels: 4, background } as const;
      await files.writeBytes('/temporary/large.png', await sharp({ create }).png().toBuffer());
    };
    const small = async () => sharp(await files.readBytes(await images.small('file:///temporary/large.png', 50)));
    await write(200, 0.5);
    expect(await (await small()).metadata()).toMatchObject({ format: 'webp', width: 100, height: 50, hasAlpha: true });
    await files.delete('/caches/small-pictures');
    await write(300, 0);
    expect((await (await small()).stats()).isOpaque).toBe(false);
    await write(60, 1);
    expect(await images.small('/temporary/large.png', 50)).toBe('/temporary/large.png');
    await files.writeText('/temporary/text.png', 'no picture');
    expect(await images.small('/temporary/text.png', 50)).toBe('/temporary/text.png');
  });

  it('take their small copies along when they are replaced, moved or deleted', async () => {
    const copies = async () => {
      const found = await readdir(await device.context.appPaths.real('/caches/small-pictures'), { recursive: true });
      return found.filter((name) => name.endsWith('.webp')).length;
    };
    const path = '/documents/faces/a.png';
    const write = async (colour: string, to = path) => {
      const create = { width: 200, height: 200, channels: 3, background: colour } as const;
      await files.writeBytes(to, await sharp({ create }).png().toBuffer());
    };
    await files.makeFolder('/documents/faces');
    await files.delete('/caches/small-pictures');
    await write('#f00');
    for (const side of [20, 50]) await images.small(path, side);
    expect(await copies()).toBe(2);
    await write('#0f0');
    await images.small(`file://${path}`, 50);
    expect(await copies()).toBe(1);
    await files.move(path, '/documents/faces/b.png');
    expect(await copies()).toBe(0);
    await images.small('/documents/faces/b.png', 50);
    await files.delete('/documents/faces');
    expect(await copies()).toBe(0);
    // One that is still being made, or fails because its picture is gone first.
    await files.makeFolder('/documents/faces');
    await write('#f00');
    await Promise.all([images.small(path, 50).catch(() => {}), files.delete(path)]);
    expect(await copies()).toBe(0);
  });

  it('tell their average colour, or the fallback', async () => {
    const colours = [
      await images.averageColour(`${address}/a.jpg`, '#000000', 'a'),
      await images.averageColour(`${address}/none.jpg`, '#000000', 'a'),
      await images.averageColour(`${address}/none.jpg`, '#228B22', 'b'),
      await images.averageColour('/temporary/photo.jpg', '#000000', 'c'),
    ];
    expect(colours.map((colour) => colour.slice(0, 3))).toEqual(['#33', '#33', '#22', '#33']);
    const port = Number(new URL(address).port);
    device.context.ownPorts.add(port);
    expect(await images.averageColour(`${address}/a.jpg`, '#000000', 'd')).toBe('#000000');
    device.context.ownPorts.delete(port);
  });

  it('go into an album, also twice', async () => {
    await images.saveToAlbum('/temporary/photo.jpg', 'Veyra');
    await images.saveToAlbum('file:///temporary/photo.jpg', 'Veyra');
    const saved = await control.sharedFiles();
    expect(saved).toEqual([0, 1].map(() => ({ name: 'photo.jpg', size: photo.length, uri: expect.any(String) })));
    await expect(images.saveToAlbum('/temporary/none.jpg', 'Veyra')).rejects.toThrow('does not exist');
    expect(await control.sharedFiles()).toHaveLength(2);
  });
});
