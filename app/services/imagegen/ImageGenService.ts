import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH } from '../../config/folders.ts';
import type { SDModel } from '../../models/SDModels.ts';

/** A message that holds one of these asks for a picture. */
export const DEFAULT_IMAGE_GEN_FALLBACK_PHRASE = [
  'send an image',
  'send me an image',
  'send a pic',
  ' send me a pic',
  'send a image',
  'send me a image',
  'send image',
  'generate image',
  'send pic',
  'generate pic',
  'send an pic',
  ' send me an pic',
  'generate an image',
  'generate me an image',
  '이미지 생성',
  '그림 생성',
  '이미지 만들기',
].join(',');

/** Pictures from text. */
export class ImageGenService {
  /** None until pictures can be made, so that no character promises one. */
  static async getAllSDModels(): Promise<SDModel[]> {
    return [];
  }

  static isCvtBaseDownloaded(): Promise<boolean> {
    return phone.files.exists(`${APP_DATA_PATH}/sd/cvtbase`);
  }
}
