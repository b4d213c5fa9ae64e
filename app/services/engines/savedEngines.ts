import type { InferenceSettings } from '../../models/User.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { shownAddress } from '../utils/paths.ts';
import { areObjectsEqual } from '../utils/values.ts';
import type { EndpointLists, EngineSettings } from './EngineSettings.ts';
import { withEntry, withoutEntry } from './lists.ts';

type Server = Pick<InferenceSettings, 'modelPath' | 'apiKey'>;

/** What the editor of saved engines changes. */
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

/**
 * `index` -1 saves the current engine. The current one changes along only if it is the same and for all characters:
 * else their chats would go to a server that is meant for some.
 */
export async function saveInferenceEngine(settings: EngineSettings, index: number, label: EditedEngine): Promise<void> {
  const { current, savedEngines } = settings.now;
  const edited = savedEngines[index] ?? current;
  const record = { ...edited, ...label };
  const isForSome = edited.attachedCharId || label.attachedCharId;
  await Promise.all([
    storeEngines(settings, withEntry(savedEngines, index, record)),
    !isForSome && isSameEngine(edited, current) ? settings.updateInferenceSettings(record) : undefined,
  ]);
}

/** The current engine is read without its characters and sampler. */
const isSameEngine = (a: InferenceSettings, b: InferenceSettings) =>
  areObjectsEqual({ ...a, ...FOR_ALL }, { ...b, ...FOR_ALL });
const FOR_ALL = { attachedCharId: null, samplerPresetId: null };

/** The current engine doesn't change. */
export async function deleteInferenceEngine(settings: EngineSettings, index: number): Promise<void> {
  await storeEngines(settings, withoutEntry(settings.now.savedEngines, index));
}

export function storeEngines(settings: EngineSettings, savedEngines: InferenceSettings[]): Promise<void> {
  return settings.change({ savedEngines }, () =>
    UserSettingsService.saveSetting(UserSettingKey.SAVED_INFERENCE_SETTINGS, savedEngines),
  );
}
