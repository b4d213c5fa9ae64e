import type { SDModel } from '../../models/SDModels.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';

const { SD_SAVED_MODELS } = UserSettingKey;

/** Removes a model from the user's own models. Returns the remaining ones. */
export async function removeSavedModel(id: string): Promise<SDModel[]> {
  const others = (await UserSettingsService.getSetting(SD_SAVED_MODELS)).filter((model) => model.id !== id);
  await UserSettingsService.saveSetting(SD_SAVED_MODELS, others);
  return others;
}
