import { CLOUD_PROMPT_SETTINGS } from '../../models/promptFormats.ts';
import type { InferenceSettings } from '../../models/User.ts';
import { trimKey } from '../chat/replies/apiKey.ts';
import type { WebUiSetting } from '../imagegen/DefaultImageModel.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import type { EndpointKind, EndpointLists, Endpoints, EngineSettings } from './EngineSettings.ts';
import { withEntry, withoutEntry } from './lists.ts';

interface KindFacts<Entry> {
  name: string;
  /** Where the list is stored. */
  key:
    | UserSettingKey.OPENAI_API_SETTINGS_V2
    | UserSettingKey.CLAUDE_API_SETTINGS_KEY_V2
    | UserSettingKey.COHERE_API_SETTINGS_KEY;
  /** What an entry sets in the current engine, besides type and title. */
  engine(entry: Entry): Partial<InferenceSettings>;
}

export const ENDPOINT_KINDS: { [Kind in EndpointKind]: KindFacts<Endpoints[Kind]> } = {
  openai: {
    name: 'OpenAI',
    key: UserSettingKey.OPENAI_API_SETTINGS_V2,
    engine: ({ apiEndpoint, apiKey, openAIModel, extraJson }) => ({
      modelPath: apiEndpoint,
      apiKey,
      apiModel: openAIModel,
      openAIExtraJson: extraJson || undefined,
    }),
  },
  claude: {
    name: 'Claude',
    key: UserSettingKey.CLAUDE_API_SETTINGS_KEY_V2,
    engine: ({ apiEndpoint, apiKey, claudeModel }) => ({ modelPath: apiEndpoint, apiKey, apiModel: claudeModel }),
  },
  cohere: {
    name: 'Cohere',
    key: UserSettingKey.COHERE_API_SETTINGS_KEY,
    engine: ({ apiKey, cohereModel }) => ({ apiKey, apiModel: cohereModel }),
  },
};

export async function selectEndpoint<Kind extends EndpointKind>(
  settings: EngineSettings,
  kind: Kind,
  entry: Endpoints[Kind],
  changes: Partial<InferenceSettings> = {},
): Promise<void> {
  const engine = ENDPOINT_KINDS[kind].engine(entry);
  const { current } = settings.now;
  await settings.updateInferenceSettings({ ...current, type: kind, title: entry.title, ...engine, ...changes });
}

/** Whether the current engine was made of such an entry. Names don't count. */
export function isUsingEndpoint<Kind extends EndpointKind>(
  current: InferenceSettings,
  kind: Kind,
  entry: Endpoints[Kind],
): boolean {
  const engine = Object.entries(ENDPOINT_KINDS[kind].engine(entry)) as [keyof InferenceSettings, unknown][];
  return current.type === kind && engine.every(([field, value]) => (current[field] ?? '') === (value ?? ''));
}

/** Such an entry would answer nobody. Cohere has one address for all. */
export const lacksAddress = (entry: Endpoints[EndpointKind] | WebUiSetting) =>
  'apiEndpoint' in entry && !/^\s*https?:\/\/\S/i.test(entry.apiEndpoint);

/** `index` -1 adds an entry. Either way it becomes the current engine, which has pictures described in words. */
export async function saveEndpoint<Kind extends EndpointKind>(
  settings: EngineSettings,
  kind: Kind,
  index: number,
  entry: Endpoints[Kind],
): Promise<void> {
  const list: Endpoints[Kind][] = settings.now.endpoints[kind];
  const kept = { ...entry, apiKey: trimKey(entry.apiKey) };
  await Promise.all([
    storeList(settings, kind, withEntry(list, index, kept)),
    selectEndpoint(settings, kind, kept, { visionModelPath: 'mobilevlm' }),
  ]);
}

/** An engine that was made of it stays as it is. */
export async function deleteEndpoint<Kind extends EndpointKind>(
  settings: EngineSettings,
  kind: Kind,
  index: number,
): Promise<void> {
  const list: Endpoints[Kind][] = settings.now.endpoints[kind];
  await storeList(settings, kind, withoutEntry(list, index));
}

function storeList<Kind extends EndpointKind>(settings: EngineSettings, kind: Kind, list: Endpoints[Kind][]) {
  const endpoints: EndpointLists = { ...settings.now.endpoints, [kind]: list };
  return settings.change({ endpoints }, () =>
    UserSettingsService.saveSetting(ENDPOINT_KINDS[kind].key, endpoints[kind]),
  );
}

/** A model of the vendor's cloud, by its id there. */
export async function selectVeyraCloud(settings: EngineSettings, model: { id: string; name: string }): Promise<void> {
  await settings.updateInferenceSettings({
    ...settings.now.current,
    type: 'veyra-cloud',
    title: model.name,
    modelPath: model.id,
    apiKey: null,
    apiModel: model.name,
    promptSettings: CLOUD_PROMPT_SETTINGS,
  });
}
