import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH, IMAGE_GEN_CACHE_PATH } from '../../config/folders.ts';
import { tell } from '../utils/alerts.ts';
import { ownValue } from '../utils/values.ts';
import { withRun } from './generateLocally.ts';
import { UpscalerType } from './SDSettings.ts';

/** File names without extension. */
const FILE_NAMES: Record<UpscalerType, string> = {
  [UpscalerType.REAL_ESRGANv3_ANIME]: 'realesrganv3_anime_x4',
  [UpscalerType.REALSR]: 'realsr_x4',
  [UpscalerType.REAL_ESRGAN]: 'realesrgan_x4',
};

const MISSING =
  'Upscaler model not found. Please download the Image Upscaler mini-app in Veyra first. The image have not been upscaled.';

export async function upscale(
  path: string,
  type: UpscalerType,
  onProgress: ((fraction: number) => void) | undefined,
  signal: AbortSignal | undefined,
): Promise<string> {
  const name = ownValue(FILE_NAMES, type);
  if (!name) throw new Error('Upscaler type not supported');
  const [param, bin] = ['param', 'bin'].map((ending) => `${APP_DATA_PATH}/upscaler/${name}.${ending}`) as [
    string,
    string,
  ];
  const exist = await Promise.all([param, bin].map((file) => phone.files.exists(file)));
  if (exist.includes(false)) {
    tell('Error during image upscaling', MISSING);
    return path;
  }
  const target = `${IMAGE_GEN_CACHE_PATH}/${crypto.randomUUID()}.jpg`;
  const source = path.replace(/^file:\/\//, '');
  await withRun(signal, (run) => phone.StableDiffusion.upscaleImage(source, target, param, bin, run, onProgress));
  return target;
}
