import type { InferenceSettings } from '../../models/User.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { shownAddress } from '../utils/paths.ts';
import type { EndpointLists, EngineSettings } from './EngineSettings.ts';
import { withEntry, withoutEntry } from './lists.ts';

type Server = Pick<InferenceSettings, 'modelPath' | 'apiKey'>;

/** What the editor of saved engines changes. The rest is copied from the current engine. */
export type EditedEngine = Pick<InferenceSettings, 'title' | 'attachedCharId' | 'samplerPresetId'> & Partial<Server>;

/** Endpoints whose address or key differs from the engine's copy: the user may have corrected them since. */
export function listServers(
  { modelPath, apiKey, type }: InferenceSettings,
  { openai, claude }: EndpointLists,
): { name: string; server: Server }[] {
  const entries = type === 'openai' ? openai : type === 'claude' ? claude : [];
  return entries
    .filter((entry) => entry.apiEndpoint !== modelPath || entry.apiKey !== (apiKey ?? ''))
    .map((entry) => ({
      name: entry.title || shownAddress(entry.apiEndpoint),
      server: { modelPath: entry.apiEndpoint, apiKey: entry.apiKey },
    }));
}

/** `index` -1 adds a new one. The saved engine becomes the current one. */
export async function saveInferenceEngine(settings: EngineSettings, index: number, label: EditedEngine): Promise<void> {
  const record = { ...settings.now.current, ...label };
  await Promise.all([
    storeEngines(settings, withEntry(settings.now.savedEngines, index, record)),
    settings.updateInferenceSettings(record),
  ]);
}

/** The current engine doesn't change. */
export async function deleteInferenceEngine(settings: EngineSettings, index: number): Promise<void> {
  await storeEngines(settings, withoutEntry(settings.now.savedEngines, index));
}

export function storeEngines(settings: EngineSettings, savedEngines: InferenceSettings[]): Promise<void> {
  return settings.change({ savedEngines }, () =>
    UserSettingsService.saveSetting(UserSettingKey.SAVED_INFERENCE_SETTINGS, savedEngines),
  );
}
