import { phone } from '../../../phone/ports/phone.ts';
import { SD_MODELS, type SDModel } from '../../models/SDModels.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import type { Shown } from './GenerationRequest.ts';
import { ImageGenService } from './ImageGenService.ts';

interface Options {
  model: SDModel;
  prompt: string;
  shown: Shown;
  /** Gets the progress as a text; "" at the end. */
  onStatus: (status: string) => void;
  signal?: AbortSignal;
}

/** The user's default model, or the first built-in one. */
export async function findDefaultModel(): Promise<SDModel | undefined> {
  const [chosen, models] = await Promise.all([
    UserSettingsService.getSetting(UserSettingKey.SD_SELECTED_MODEL_ID),
    ImageGenService.getAllSDModels(),
  ]);
  return models.find(({ id }) => id === chosen) ?? models.find(({ id }) => id === SD_MODELS[0]?.id);
}

/** Generates a picture with the saved settings of the model, and keeps the device awake. Returns its temporary path. */
export async function generateForForm({ model, prompt, shown, onStatus, signal }: Options): Promise<string> {
  const wakeLock = `picture-${crypto.randomUUID()}`;
  onStatus('Generating image...');
  phone.awake.hold(wakeLock).catch(console.warn);
  try {
    const settings = await ImageGenService.getSDModelSettings(model);
    return await ImageGenService.generateImage(model, prompt, settings, onStatus, shown, signal);
  } finally {
    onStatus('');
    phone.awake.release(wakeLock).catch(console.warn);
  }
}
