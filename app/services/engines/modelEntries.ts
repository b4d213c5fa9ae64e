import type { InferenceSettings } from '../../models/User.ts';
import type { EndpointKind, Endpoints, EngineSettings, EngineSettingsState } from './EngineSettings.ts';
import { deleteEndpoint, ENDPOINT_KINDS, isUsingEndpoint, selectEndpoint } from './endpoints.ts';
import type { LocalModelEntry } from './localModels.ts';
import { deleteLocalModelByPath, selectLocalModel } from './modelActions.ts';
import { isSameFile } from './modelFiles.ts';

/** A model that the user can switch to. `index` is its place in the list of its kind. */
export type ModelSheetEntry =
  | { kind: 'local'; data: LocalModelEntry; index: number }
  | { [Kind in EndpointKind]: { kind: Kind; data: Endpoints[Kind]; index: number } }[EndpointKind];

export function listEntries({ localModels, endpoints }: EngineSettingsState): ModelSheetEntry[] {
  return [
    ...localModels.map((data, index) => ({ kind: 'local' as const, data, index })),
    ...endpoints.openai.map((data, index) => ({ kind: 'openai' as const, data, index })),
    ...endpoints.claude.map((data, index) => ({ kind: 'claude' as const, data, index })),
    ...endpoints.cohere.map((data, index) => ({ kind: 'cohere' as const, data, index })),
  ];
}

const SIZE = /(?:^|[\W_])(\d+(?:\.\d+)?[Bb])(?:[\W_]|$)/;
const QUANTISATION = /(Q\d[A-Z0-9_]*)/i;

/** Tags for the filter: "Local", "1.5B", "Q4_K_M". */
export function extractTags({ kind, data }: ModelSheetEntry): string[] {
  const tags = [kind.charAt(0).toUpperCase() + kind.slice(1)];
  if (kind === 'local') {
    for (const pattern of [SIZE, QUANTISATION]) {
      const tag = pattern.exec(data.name)?.[1];
      if (tag) tags.push(tag.toUpperCase());
    }
  }
  return [...new Set(tags)];
}

export function isCurrent(current: InferenceSettings, { kind, data }: ModelSheetEntry): boolean {
  // A Cohere engine keeps the path of the model that was used before it.
  if (kind === 'local') return current.type === 'local' && isSameFile(data.path, current.modelPath);
  return isUsingEndpoint(current, kind, data);
}

export async function selectModel(settings: EngineSettings, { kind, data }: ModelSheetEntry): Promise<void> {
  if (kind === 'local') await selectLocalModel(settings, data.path);
  else await selectEndpoint(settings, kind, data);
}

export async function deleteModel(settings: EngineSettings, entry: ModelSheetEntry): Promise<void> {
  const { kind, data, index } = entry;
  if (kind === 'local') return deleteLocalModelByPath(settings, data.path);
  const { name } = ENDPOINT_KINDS[kind];
  const question = `Are you sure you want to delete this ${name} API setting?`;
  if (await settings.confirmDeletion(`Delete ${name} API Setting`, question)) {
    await deleteEndpoint(settings, kind, index);
  }
}
