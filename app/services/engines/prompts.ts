import type { PromptSettings } from '../../models/promptFormats.ts';
import { ChatServiceUtils } from '../chat/ChatServiceUtils.ts';
import type { EngineSettings } from './EngineSettings.ts';
import { withEntry, withoutEntry } from './lists.ts';

export async function selectPrompt(settings: EngineSettings, promptSettings: PromptSettings): Promise<void> {
  await settings.updateInferenceSettings({ ...settings.now.current, promptSettings });
}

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
