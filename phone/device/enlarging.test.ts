import sharp from 'sharp';
import { expect, test } from 'vitest';
import { upscalerModel } from '../../tests/support/upscalerModel.ts';
import { phone } from '../ports/phone.ts';

const { param, bin } = upscalerModel();
const FILES = ['/documents/x4.param', '/documents/x4.bin'] as const;
await phone.files.writeText(FILES[0], param);
await phone.files.writeBytes(FILES[1], bin);

const drawing = (width: number, height: number) =>
  sharp(
    Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1024 1024" width="${width}" height="${height}" preserveAspectRatio="xMidYMid slice">
      <defs><radialGradient id="g"><stop offset="0" stop-color="#ffd27f"/><stop offset="1" stop-color="#20406a"/></radialGradient></defs>
      <rect width="1024" height="1024" fill="url(#g)"/>
      <circle cx="420" cy="420" r="220" fill="#c33" stroke="#111" stroke-width="12"/>
      <path d="M600 200 L900 700 M100 850 H900 M160 780 l60 140 60 -140 60 140 60 -140" stroke="#000" stroke-width="9" fill="none"/>
    </svg>`),
  );

/** In decibels: how near a picture is to the true one. */
async function nearness(picture: Uint8Array, truth: Uint8Array): Promise<number> {
  const [a, b] = await Promise.all([picture, truth].map((file) => sharp(file).removeAlpha().raw().toBuffer()));
  const error = (a as Buffer).reduce((sum, value, i) => sum + (value - ((b as Buffer)[i] as number)) ** 2, 0);
  return 10 * Math.log10(255 ** 2 / (error / (a as Buffer).length));
}

test('A picture becomes four times as wide and high, nearer to the truth than by plain resampling', async () => {
  const [width, height] = [1024, 768];
  const truth = await drawing(width, height).removeAlpha().png().toBuffer();
  const small = await sharp(truth)
    .resize(width / 4, height / 4, { kernel: 'cubic' })
    .png()
    .toBuffer();
  await phone.files.writeBytes('/caches/small.png', small);
  const shares: number[] = [];
  await phone.StableDiffusion.upscaleImage('/caches/small.png', '/caches/large.jpg', ...FILES, 'run', (share) =>
    shares.push(share),
  );
  const large = await phone.files.readBytes('/caches/large.jpg');
  expect(await sharp(large).metadata()).toMatchObject({ width, height, format: 'jpeg' });
  const resampled = await sharp(small).resize(width, height, { kernel: 'lanczos3' }).jpeg({ quality: 92 }).toBuffer();
  const [byNetwork, byResampling] = [await nearness(large, truth), await nearness(resampled, truth)];
  console.log(`Nearness in dB: ${byNetwork.toFixed(2)} by the network, ${byResampling.toFixed(2)} by resampling`);
  expect(byNetwork).toBeGreaterThan(byResampling + 0.3);
  // Two tiles, without a seam.
  expect(shares).toEqual([0.5, 1]);
});

test('Nothing dark shines in at the edges', async () => {
  const plain = sharp({ create: { width: 40, height: 30, channels: 3, background: '#c0c0c0' } });
  await phone.files.writeBytes('/caches/plain.png', await plain.png().toBuffer());
  await phone.StableDiffusion.upscaleImage('/caches/plain.png', '/caches/plain.jpg', ...FILES);
  const { channels } = await sharp(await phone.files.readBytes('/caches/plain.jpg')).stats();
  for (const { min, max } of channels) expect(max - min).toBeLessThan(8);
});

test.each([
  ['layer', param.replace('ReLU', 'Swirl'), 'a layer of the kind "Swirl", which is not supported'],
  ['file', 'no network', 'is damaged'],
])('An upscaler with an unknown %s fails by name, and leaves nothing', async (_what, text, message) => {
  await phone.files.writeText('/documents/odd.param', text);
  await phone.files.writeBytes('/caches/dot.png', await drawing(8, 8).png().toBuffer());
  const enlarged = phone.StableDiffusion.upscaleImage(
    '/caches/dot.png',
    '/caches/none.jpg',
    '/documents/odd.param',
    FILES[1],
  );
  await expect(enlarged).rejects.toThrow(message);
  expect(await phone.files.exists('/caches/none.jpg')).toBe(false);
});
