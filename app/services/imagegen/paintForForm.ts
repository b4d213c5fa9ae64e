import { phone } from '../../../phone/ports/phone.ts';
import { SD_MODELS, type SDModel } from '../../models/SDModels.ts';
import type { Described } from '../characters/safeguard/minors.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { ImageGenService } from './ImageGenService.ts';

interface Order {
  model: SDModel;
  prompt: string;
  /** Whom the picture may show. */
  characters: readonly Described[];
  /** How far it is; "" at the end. */
  onStatus: (status: string) => void;
  signal?: AbortSignal;
}

/** The one that the user has chosen for all, or the catalogue's first. */
export async function findDefaultModel(): Promise<SDModel | undefined> {
  const [chosen, models] = await Promise.all([
    UserSettingsService.getSetting(UserSettingKey.SD_SELECTED_MODEL_ID),
    ImageGenService.getAllSDModels(),
  ]);
  return models.find(({ id }) => id === chosen) ?? models.find(({ id }) => id === SD_MODELS[0]?.id);
}

/** With the model's own settings, while the phone stays awake. Gives the path of the picture, which is the caller's. */
export async function paintForForm({ model, prompt, characters, onStatus, signal }: Order): Promise<string> {
  const holder = `picture-${crypto.randomUUID()}`;
  onStatus('Generating image...');
  phone.awake.hold(holder).catch(console.warn);
  try {
    const settings = await ImageGenService.getSDModelSettings(model);
    return await ImageGenService.generateImage(model, prompt, settings, onStatus, characters, signal);
  } finally {
    onStatus('');
    phone.awake.release(holder).catch(console.warn);
  }
}
