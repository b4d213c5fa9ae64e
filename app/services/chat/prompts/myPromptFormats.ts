/*
 * Keeps the user's own prompt formats as one JSON text in the phone's store, under a single key. A
 * save replaces the whole list.
 */
import { phone } from '../../../../phone/ports/phone.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';

const KEY = 'my-model-setting-presets';

/** The user's own formats. */
export async function getMyPromptSettingPresets(): Promise<PromptSettings[]> {
  const text = await phone.store.get(KEY);
  if (text === null) return [];
  try {
    const formats = JSON.parse(text);
    // JSON that is valid but no array counts as no formats.
    return Array.isArray(formats) ? formats : [];
  } catch (error) {
    console.warn('The saved prompt formats are unreadable:', error);
    return [];
  }
}

export async function saveMyPromptSettingPresets(formats: PromptSettings[]): Promise<void> {
  await phone.store.set(KEY, JSON.stringify(formats));
}
