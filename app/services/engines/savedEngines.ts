import type { InferenceSettings } from '../../models/User.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import type { EngineSettings } from './EngineSettings.ts';
import { withEntry, withoutEntry } from './lists.ts';

/** What its editor says about a saved engine. The rest is the current engine's. */
export type SavedEngineLabel = Pick<InferenceSettings, 'title' | 'attachedCharId' | 'samplerPresetId'>;

/** `index` -1 adds a new one. The saved engine becomes the current one. */
export async function saveInferenceEngine(
  settings: EngineSettings,
  index: number,
  label: SavedEngineLabel,
): Promise<void> {
  const record = { ...settings.now.current, ...label };
  await Promise.all([
    storeList(settings, withEntry(settings.now.savedEngines, index, record)),
    settings.updateInferenceSettings(record),
  ]);
}

/** The current engine stays, also when it was made from this one. */
export async function deleteInferenceEngine(settings: EngineSettings, index: number): Promise<void> {
  await storeList(settings, withoutEntry(settings.now.savedEngines, index));
}

function storeList(settings: EngineSettings, savedEngines: InferenceSettings[]): Promise<void> {
  return settings.change({ savedEngines }, () =>
    UserSettingsService.saveSetting(UserSettingKey.SAVED_INFERENCE_SETTINGS, savedEngines),
  );
}
