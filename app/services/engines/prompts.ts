import { PROMPT_FORMATS, type PromptSettings } from '../../models/promptFormats.ts';
import { ChatServiceUtils } from '../chat/ChatServiceUtils.ts';
import { areObjectsEqual } from '../utils/values.ts';
import type { EngineSettings } from './EngineSettings.ts';
import { withEntry, withoutEntry } from './lists.ts';

export async function selectPrompt(settings: EngineSettings, promptSettings: PromptSettings): Promise<void> {
  await settings.updateInferenceSettings({ ...settings.now.current, promptSettings });
}

const PARTS = [
  'sys_prompt_start',
  'sys_prompt_end',
  'antiprompt',
  'input_prefix',
  'input_suffix',
  'context_prefix',
] as const;

/** What a format consists of, without its name and the like. */
export const partsOf = (format: PromptSettings) =>
  Object.fromEntries(PARTS.map((part) => [part, format[part] ?? ''])) as Pick<PromptSettings, (typeof PARTS)[number]>;

export const hasSameParts = (a: PromptSettings, b: PromptSettings) => areObjectsEqual(partsOf(a), partsOf(b));

export const isFormatEmpty = (format: PromptSettings) => PARTS.every((part) => !format[part]?.trim());

/** Names of the built-in formats with exactly these parts. */
export const findMatchingPresets = (format: PromptSettings) =>
  PROMPT_FORMATS.filter((preset) => hasSameParts(preset, format)).map(({ name }) => name);

/** `index` -1 adds a new format. Either way the current engine uses it. */
export async function savePrompt(settings: EngineSettings, index: number, format: PromptSettings): Promise<void> {
  await Promise.all([
    storeList(settings, withEntry(settings.now.prompts, index, format)),
    selectPrompt(settings, format),
  ]);
}

/** An engine that uses it keeps its copy. */
export async function deletePrompt(settings: EngineSettings, index: number): Promise<void> {
  await storeList(settings, withoutEntry(settings.now.prompts, index));
}

function storeList(settings: EngineSettings, prompts: PromptSettings[]): Promise<void> {
  return settings.change({ prompts }, () => ChatServiceUtils.saveMyPromptSettingPresets(prompts));
}
