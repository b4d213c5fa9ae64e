import sharp from 'sharp';
import { beforeAll, expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { upscalerModel } from '../../../../tests/support/upscalerModel.ts';
import { APP_DATA_PATH } from '../../../config/folders.ts';
import { ImageGenService } from '../ImageGenService.ts';
import { saveToAlbum } from './saveToAlbum.ts';
import { Upscaling } from './Upscaling.ts';

beforeAll(async () => {
  const { param, bin } = upscalerModel();
  await phone.files.makeFolder(`${APP_DATA_PATH}/upscaler`);
  await phone.files.writeText(`${APP_DATA_PATH}/upscaler/realsr_x4.param`, param);
  await phone.files.writeBytes(`${APP_DATA_PATH}/upscaler/realsr_x4.bin`, bin);
});

const upscaling = new Upscaling();

async function upscale(width: number): Promise<void> {
  const name = `${width}.png`;
  const create = { width, height: 6, channels: 3, background: 'red' } as const;
  await phone.files.writeBytes(`/temporary/${name}`, await sharp({ create }).png().toBuffer());
  const file = { name, uri: `file:///temporary/${name}`, size: 1 };
  vi.spyOn(phone.images, 'pick').mockResolvedValueOnce({ cancelled: false, files: [file] });
  await upscaling.upscaleImage();
}

const result = () => upscaling.state.getState().picture?.replace('file://', '') ?? '';
const widthOf = async (path: string) => (await sharp(await phone.files.readBytes(path)).metadata()).width;

test('an upscaled picture is kept until the next one, even if other pictures are generated', async () => {
  await upscale(8);
  const first = result();
  await ImageGenService.emptyCache();
  expect(await widthOf(first)).toBe(32);
  await upscale(9);
  expect(await Promise.all([first, result()].map(phone.files.exists))).toEqual([false, true]);
});

test('a new photo ends the run before it, and "Stop" leaves the last picture', async () => {
  const { upscaleImage } = ImageGenService;
  const runs = vi.spyOn(ImageGenService, 'upscaleImage').mockImplementation(async (...run) => {
    const path = await upscaleImage(...run);
    // The first run would have finished, but for the second photo.
    if (runs.mock.calls.length === 1) await upscale(11);
    if (runs.mock.calls.length === 3) upscaling.stop();
    return path;
  });
  await upscale(10);
  expect(await widthOf(result())).toBe(44);
  await upscale(12);
  expect(await widthOf(result())).toBe(44);
  expect(upscaling.state.getState().isRunning).toBe(false);
});

test('a double press saves a picture once, and another one too', async () => {
  const save = vi.spyOn(phone.images, 'saveToAlbum').mockResolvedValue();
  vi.spyOn(phone.permissions, 'request').mockResolvedValue(true);
  await Promise.all([upscaling.saveToAlbum(), upscaling.saveToAlbum()]);
  expect(save).toHaveBeenCalledOnce();
  await Promise.all([upscaling.saveToAlbum(), saveToAlbum('/temporary/other.png')]);
  expect(save).toHaveBeenCalledTimes(3);
});
