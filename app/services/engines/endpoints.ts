import { CLOUD_PROMPT_SETTINGS } from '../../models/promptFormats.ts';
import type { InferenceSettings } from '../../models/User.ts';
import { trimKey } from '../chat/replies/apiKey.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import type { EndpointKind, EndpointLists, Endpoints, EngineSettings } from './EngineSettings.ts';
import { withEntry, withoutEntry } from './lists.ts';

interface EndpointDefinition<Entry> {
  name: string;
  /** Where the list is stored. */
  key:
    | UserSettingKey.OPENAI_API_SETTINGS_V2
    | UserSettingKey.CLAUDE_API_SETTINGS_KEY_V2
    | UserSettingKey.COHERE_API_SETTINGS_KEY;
  /** Completes what the user typed, such as an address without its path. */
  complete(entry: Entry): Entry;
  /** What an entry sets in the current engine, besides type and title. */
  engine(entry: Entry): Partial<InferenceSettings>;
}

export const ENDPOINT_KINDS: { [Kind in EndpointKind]: EndpointDefinition<Endpoints[Kind]> } = {
  openai: {
    name: 'OpenAI',
    key: UserSettingKey.OPENAI_API_SETTINGS_V2,
    complete: (entry) => ({
      ...entry,
      apiEndpoint: completeAddress(entry.apiEndpoint, '/chat/completions'),
      openAIModel: entry.openAIModel.trim(),
    }),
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
    complete: (entry) => ({
      ...entry,
      apiEndpoint: completeAddress(entry.apiEndpoint, '/messages'),
      claudeModel: entry.claudeModel.trim(),
    }),
    engine: ({ apiEndpoint, apiKey, claudeModel }) => ({ modelPath: apiEndpoint, apiKey, apiModel: claudeModel }),
  },
  cohere: {
    name: 'Cohere',
    key: UserSettingKey.COHERE_API_SETTINGS_KEY,
    complete: (entry) => ({ ...entry, cohereModel: entry.cohereModel.trim() }),
    engine: ({ apiKey, cohereModel }) => ({ apiKey, apiModel: cohereModel }),
  },
};

/** Adds `path` to an address that names only the server, or ends with "/v1". */
function completeAddress(typed: string, path: string): string {
  const address = typed.trim();
  const [, server = '', place = ''] = /^(https?:\/\/[^/?#]+)([^?#]*)$/i.exec(address) ?? [];
  if (server && /^\/*$/.test(place)) return `${server}/v1${path}`;
  return /\/(v\d\w*|openai)\/*$/i.test(place) ? address.replace(/\/+$/, '') + path : address;
}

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

/** Whether the current engine uses this endpoint. Titles are not compared. */
export function isUsingEndpoint<Kind extends EndpointKind>(
  current: InferenceSettings,
  kind: Kind,
  entry: Endpoints[Kind],
): boolean {
  const engine = Object.entries(ENDPOINT_KINDS[kind].engine(entry)) as [keyof InferenceSettings, unknown][];
  return current.type === kind && engine.every(([field, value]) => (current[field] ?? '') === (value ?? ''));
}

/** Whether the address is missing or unusable. Cohere endpoints have none. */
export const lacksAddress = (entry: object) =>
  'apiEndpoint' in entry && !/^\s*https?:\/\/\S/i.test(String(entry.apiEndpoint));

/**
 * Saves an endpoint (`index` -1 adds one). A new one becomes the current engine, and one in use stays it. Correcting
 * another changes nothing else: all chats would go to its server. If MobileVLM is installed, that describes pictures.
 */
export async function saveEndpoint<Kind extends EndpointKind>(
  settings: EngineSettings,
  kind: Kind,
  index: number,
  entry: Endpoints[Kind],
): Promise<void> {
  const { endpoints, hasMobileVLM } = settings.now;
  const list: Endpoints[Kind][] = endpoints[kind];
  const before = list[index];
  const kept = ENDPOINT_KINDS[kind].complete({ ...entry, apiKey: trimKey(entry.apiKey) });
  await Promise.all([
    storeList(settings, kind, withEntry(list, index, kept)),
    !before || isEngineFrom(before, list, kind, settings.now.current)
      ? selectEndpoint(settings, kind, kept, { visionModelPath: hasMobileVLM ? 'mobilevlm' : null })
      : undefined,
  ]);
}

/**
 * Of equal endpoints, the one with the engine's name is in use. A saved engine that has kept an outdated key uses none:
 * another one at the same address may be somebody else's account.
 */
function isEngineFrom<Kind extends EndpointKind>(
  entry: Endpoints[Kind],
  list: Endpoints[Kind][],
  kind: Kind,
  current: InferenceSettings,
): boolean {
  const used = list.filter((one) => isUsingEndpoint(current, kind, one));
  const named = used.filter(({ title }) => title === current.title);
  return (named.length ? named : used).includes(entry);
}

/** An engine that uses the endpoint keeps its copy. */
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
