import sharp from 'sharp';
import { expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { upscalerModel } from '../../../../tests/support/upscalerModel.ts';
import { APP_DATA_PATH } from '../../../config/folders.ts';
import { ImageGenService } from '../ImageGenService.ts';
import { Upscaling } from './Upscaling.ts';

test('an upscaled picture is kept until the next one, even if other pictures are generated', async () => {
  const { param, bin } = upscalerModel();
  await phone.files.makeFolder(`${APP_DATA_PATH}/upscaler`);
  await phone.files.writeText(`${APP_DATA_PATH}/upscaler/realsr_x4.param`, param);
  await phone.files.writeBytes(`${APP_DATA_PATH}/upscaler/realsr_x4.bin`, bin);
  const create = { width: 8, height: 6, channels: 3, background: 'red' } as const;
  await phone.files.writeBytes('/temporary/small.png', await sharp({ create }).png().toBuffer());
  const file = { name: 'small.png', uri: 'file:///temporary/small.png', size: 1 };
  vi.spyOn(phone.images, 'pick').mockResolvedValue({ cancelled: false, files: [file] });

  const upscaling = new Upscaling();
  const enlarge = async () => {
    await upscaling.upscaleImage();
    return upscaling.state.getState().picture?.replace('file://', '') ?? '';
  };
  const first = await enlarge();
  await ImageGenService.emptyCache();
  expect(await sharp(await phone.files.readBytes(first)).metadata()).toMatchObject({ width: 32, height: 24 });
  const second = await enlarge();
  expect(await Promise.all([first, second].map(phone.files.exists))).toEqual([false, true]);
});
