import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH, IMAGE_GEN_CACHE_PATH } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import { SDBaseType } from '../../models/SDBaseType.ts';
import type { SDModel } from '../../models/SDModels.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { tell } from '../utils/alerts.ts';
import type { Shown } from './GenerationRequest.ts';
import { paintings } from './paintings.ts';
import { type SDSettings, UpscalerType } from './SDSettings.ts';
import { migrateApiBody, SD_WEBUI_DEFAULT_API_BODY } from './webUiRequest.ts';

export { IMAGE_GEN_CACHE_PATH, SD_WEBUI_DEFAULT_API_BODY, UpscalerType };

/** A message that contains one of these phrases requests a picture. */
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

/** Generates and upscales pictures. The code for this is loaded when it is needed. */
export class ImageGenService {
  static isCvtBaseDownloaded(): Promise<boolean> {
    return phone.files.exists(`${APP_DATA_PATH}/sd/cvtbase`);
  }

  /** Returns the path of the picture. The file is temporary: move it to keep it. */
  static async generateImage(
    model: SDModel,
    prompt: string,
    settings: SDSettings,
    onProgress: (status: string) => void,
    shown: Shown,
    /** Cancels it. */
    signal?: AbortSignal,
  ): Promise<string> {
    paintings.setState((count) => count + 1);
    try {
      const { generatePicture } = await import('./generatePicture.ts');
      const path = await generatePicture({ model, prompt, settings, shown, onProgress, signal });
      if (!settings.autoUpscale) return path;
      onProgress('Upscaling image...');
      const onFraction = (fraction: number) =>
        onProgress(t('Upscaling image... {{percent}}%', { percent: Math.round(100 * fraction) }));
      return await ImageGenService.upscaleImage(path, settings.upscalerType, onFraction, signal).catch((error) => {
        signal?.throwIfAborted();
        tell('Error during image upscaling', '{{error}}\n\nThe picture keeps its size.', { error });
        return path;
      });
    } finally {
      paintings.setState((count) => count - 1);
    }
  }

  /** The user's own models, then the built-in list. */
  static async getAllSDModels(): Promise<SDModel[]> {
    const { listImageModels } = await import('./listImageModels.ts');
    return listImageModels();
  }

  /** Extracts an image prompt from a text; "" if it has no key phrases. */
  static async extractSDPrompt(text: string): Promise<string> {
    const { picturePhrases } = await import('./prompts/picturePhrases.ts');
    const phrases = picturePhrases(text);
    // Key phrases are found with English grammar, so texts in other scripts are used as they are.
    if (!phrases.length && /(?!\p{Script=Latin})\p{L}/u.test(text)) return text.trim();
    return phrases.join(',');
  }

  static getDefaultSDSettings({ id, type, ...model }: SDModel): SDSettings {
    return {
      id,
      negativePrompt: model.defaultNegativePrompt,
      dimensions: 512,
      steps: model.defaultSteps,
      cfg: model.defaultCFG,
      seed: -1,
      autoUpscale: false,
      upscalerType: UpscalerType.REALSR,
      promptPrefix: '',
      apiBody: type === SDBaseType.SD_WEBUI ? SD_WEBUI_DEFAULT_API_BODY : '',
    };
  }

  static async getSDModelSettings(model: SDModel): Promise<SDSettings> {
    const saved = await UserSettingsService.getSetting(UserSettingKey.SD_SAVED_SETTINGS);
    const settings = saved.find(({ id }) => id === model.id);
    if (!settings) return ImageGenService.getDefaultSDSettings(model);
    return { ...settings, apiBody: migrateApiBody(settings.apiBody) };
  }

  /**
   * Makes a picture four times as wide and high. Returns the new path; the given one if the upscaler isn't installed.
   */
  static async upscaleImage(
    path: string,
    type: UpscalerType,
    onProgress?: (fraction: number) => void,
    signal?: AbortSignal,
  ): Promise<string> {
    const { upscale } = await import('./upscale.ts');
    return upscale(path, type, onProgress, signal);
  }

  /** Deletes temporary pictures, unless one is being generated. */
  static async emptyCache(): Promise<void> {
    if (paintings.getState()) return;
    await phone.files.delete(IMAGE_GEN_CACHE_PATH);
    await phone.files.makeFolder(IMAGE_GEN_CACHE_PATH);
  }
}
