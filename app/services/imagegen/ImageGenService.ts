import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH, IMAGE_GEN_CACHE_PATH } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import { SDBaseType } from '../../models/SDBaseType.ts';
import type { SDModel } from '../../models/SDModels.ts';
import type { Described } from '../characters/safeguard/minors.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { tell } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { type SDSettings, UpscalerType } from './SDSettings.ts';
import { currentBody, SD_WEBUI_DEFAULT_API_BODY } from './webUiBody.ts';

export { IMAGE_GEN_CACHE_PATH, SD_WEBUI_DEFAULT_API_BODY, UpscalerType };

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

/** Pictures from text, and larger ones from small ones. What does the work is loaded when it is needed. */
export class ImageGenService {
  /** Pictures in the making, whoever asked for them. */
  private static running = 0;

  static isCvtBaseDownloaded(): Promise<boolean> {
    return phone.files.exists(`${APP_DATA_PATH}/sd/cvtbase`);
  }

  /** Gives the path of the picture's file, which is the caller's to move. */
  static async generateImage(
    model: SDModel,
    prompt: string,
    settings: SDSettings,
    onProgress: (status: string) => void,
    /** Whom the picture may show. */
    characters: readonly Described[],
    /** The user no longer wants it: fails at once. */
    signal?: AbortSignal,
  ): Promise<string> {
    ImageGenService.running++;
    try {
      const { paint } = await import('./paint.ts');
      const path = await paint({ model, prompt, settings, characters, onProgress, signal });
      if (!settings.autoUpscale) return path;
      onProgress('Upscaling image...');
      const onShare = (share: number) =>
        onProgress(t('Upscaling image... {{percent}}%', { percent: Math.round(100 * share) }));
      return await ImageGenService.upscaleImage(path, settings.upscalerType, onShare, signal).catch((error) => {
        signal?.throwIfAborted();
        tell('Error during image upscaling', `${messageOf(error)}\n\nThe picture keeps its size.`);
        return path;
      });
    } finally {
      ImageGenService.running--;
    }
  }

  /** The user's own models, then the catalogue's. */
  static async getAllSDModels(): Promise<SDModel[]> {
    const { listImageModels } = await import('./listImageModels.ts');
    return listImageModels();
  }

  /** What a picture of this text shows; "" when it says too little. */
  static async extractSDPrompt(text: string): Promise<string> {
    const { cleanFtsQuery, extractKeyPhrases } = await import('../database/fullTextSearch.ts');
    const phrases = new Set(extractKeyPhrases(text).map(cleanFtsQuery).filter(Boolean));
    // Other scripts may have no blanks, and the phrases are found by English grammar.
    if (!phrases.size && /(?!\p{Script=Latin})\p{L}/u.test(text)) return text.trim();
    return [...phrases].join(',');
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
    return { ...settings, apiBody: currentBody(settings.apiBody) };
  }

  /** Four times as wide and high. Gives the path of the new file; without the upscaler's files the path it got. */
  static async upscaleImage(
    path: string,
    type: UpscalerType,
    onProgress?: (fraction: number) => void,
    signal?: AbortSignal,
  ): Promise<string> {
    const { upscale } = await import('./upscale.ts');
    return upscale(path, type, onProgress, signal);
  }

  /** Removes pictures that nobody has taken, unless one is in the making. */
  static async emptyCache(): Promise<void> {
    if (ImageGenService.running) return;
    await phone.files.delete(IMAGE_GEN_CACHE_PATH);
    await phone.files.makeFolder(IMAGE_GEN_CACHE_PATH);
  }
}
