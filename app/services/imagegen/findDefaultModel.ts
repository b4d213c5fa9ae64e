/*
 * Reads and changes the setting that names the default image model. Reading turns the stored id
 * into a complete model, or undefined if none is chosen or it no longer exists. Changing also
 * keeps two dependent settings in line.
 */
import { SD_MODELS, SDBaseType, type SDModel } from '../../models/SDModels.ts';
import type { EngineType } from '../../models/User.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';

const { CLOUD_MAY_PAINT, SD_LAST_SELECTED_MODEL_ID, SD_SELECTED_MODEL_ID } = UserSettingKey;

/**
 * Looks at the built-in models, so null and the user's own models give false.
 */
const isOfCloud = (id: string | null) => SD_MODELS.find((model) => model.id === id)?.type === SDBaseType.SD_VEYRACLOUD;

/** The user's image model for characters and forms without their own. `engine`: what answers there. */
export async function findDefaultModel(engine?: EngineType): Promise<SDModel | undefined> {
  const chosen = await UserSettingsService.getSetting(SD_SELECTED_MODEL_ID);
  if (!chosen) return undefined;
  const { ImageGenService } = await import('./ImageGenService.ts');
  // Without a given engine, the type of the first inference settings is used.
  const [models, [{ type }]] = await Promise.all([
    ImageGenService.getAllSDModels(),
    UserSettingsService.getInferenceSettings(),
  ]);
  const model = models.find(({ id }) => id === chosen);
  return model && { ...model, defaultFor: engine ?? type };
}

/** Null turns it off. */
export async function changeDefaultModel(id: string | null): Promise<void> {
  // Both values are read before anything is written, because the comparison needs the former
  // choice.
  const before = await UserSettingsService.getMultipleSettings([SD_SELECTED_MODEL_ID, SD_LAST_SELECTED_MODEL_ID]);
  const { [SD_SELECTED_MODEL_ID]: former, [SD_LAST_SELECTED_MODEL_ID]: inMiniApp } = before;
  // The "Stable Diffusion" mini-app has taken it over, without being asked to.
  if (id !== former && inMiniApp === former && isOfCloud(former))
    await UserSettingsService.removeSetting(SD_LAST_SELECTED_MODEL_ID);
  await UserSettingsService.saveSetting(SD_SELECTED_MODEL_ID, id);
  // Stored with every choice, so turning the model off also withdraws this permission.
  await UserSettingsService.saveSetting(CLOUD_MAY_PAINT, isOfCloud(id));
}
