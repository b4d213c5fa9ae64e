import type { SDModel } from '../../models/SDModels.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';

const { SD_SAVED_MODELS } = UserSettingKey;

/** Takes a model that the user has added off his list. Gives those that are left. */
export async function forgetModel(id: string): Promise<SDModel[]> {
  const others = (await UserSettingsService.getSetting(SD_SAVED_MODELS)).filter((model) => model.id !== id);
  await UserSettingsService.saveSetting(SD_SAVED_MODELS, others);
  return others;
}
