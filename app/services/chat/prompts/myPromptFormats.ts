import { phone } from '../../../../phone/ports/phone.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';

const KEY = 'my-model-setting-presets';

/** The formats that the user keeps beside the built-in ones. */
export async function getMyPromptSettingPresets(): Promise<PromptSettings[]> {
  const text = await phone.store.get(KEY);
  if (text === null) return [];
  try {
    return JSON.parse(text);
  } catch (error) {
    console.warn('The saved prompt formats are unreadable:', error);
    return [];
  }
}

export async function saveMyPromptSettingPresets(formats: PromptSettings[]): Promise<void> {
  await phone.store.set(KEY, JSON.stringify(formats));
}
