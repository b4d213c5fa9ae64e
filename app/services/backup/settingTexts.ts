import { phone } from '../../../phone/ports/phone.ts';
import { OWN_SERVERS } from '../agents/mcp/ownServers.ts';
import { MCP_TOKENS } from '../agents/mcp/tokens.ts';
import { PreferenceKey } from '../settings/UserPreferences.ts';
import { INFERENCE_SETTINGS, UserSettingKey } from '../settings/UserSettingKey.ts';
import { EDITED_PROFILE_KEY, PERSONA_KEYS } from '../settings/UserSettingsService.ts';
import { keysOfUnfinishedWork, withoutFiles } from './unfinishedWork.ts';

/** Settings as they are stored, by key. */
export type SettingTexts = Record<string, string>;

/** Settings that depend on the machine, or on who uses it, aren't part of a backup. */
const OF_THIS_MACHINE = new Set<string>([
  UserSettingKey.LOCK_APP_BIOMETRIC,
  UserSettingKey.SHOW_NSFW,
  UserSettingKey.LLM_CONTENT_URIS,
  UserSettingKey.GPU_DEVICE,
  UserSettingKey.NGL,
  UserSettingKey.HA_DEVICES,
  UserSettingKey.VOICE_CHAT_USE_ACCELERATOR,
  UserSettingKey.SENDS_SPEECH_TO_BROWSER_MAKER,
  UserSettingKey.MODELS_NOT_RESTORED,
]);

/** Keys that only single screens use. */
const OF_SCREENS = [
  'character-order-settings',
  'selected-filters-setting',
  'selected-filters-tags-setting',
  'char-sort-setting',
  'char-sort-dir-setting',
  'app-order-settings',
  'user-zodiac-sign',
  'last_sd_prompt',
  MCP_TOKENS,
  OWN_SERVERS,
];

/** The user's profile. Older backups lack it; then the engine's persona is used. */
const PROFILE: string[] = [...Object.values(PERSONA_KEYS), EDITED_PROFILE_KEY];

const KEYS = [
  ...Object.values(UserSettingKey).filter((key) => !OF_THIS_MACHINE.has(key)),
  ...Object.values(PreferenceKey),
  INFERENCE_SETTINGS,
  ...OF_SCREENS,
  ...PROFILE,
];

export async function readSettingTexts(): Promise<SettingTexts> {
  const stored = Object.entries(await phone.store.getMany([...KEYS, ...(await keysOfUnfinishedWork())]));
  return Object.fromEntries(stored.filter((entry): entry is [string, string] => entry[1] !== null));
}

/** Removes settings that the backup lacks, and ignores unknown keys. */
export async function saveSettingTexts(texts: SettingTexts): Promise<void> {
  const taken: SettingTexts = {};
  const missing: string[] = [];
  for (const key of [...KEYS, ...(await keysOfUnfinishedWork())]) {
    const text = Object.hasOwn(texts, key) ? readText(key, texts[key]) : undefined;
    if (text !== undefined) taken[key] = text;
    else if (!PROFILE.includes(key)) missing.push(key);
  }
  await phone.store.setMany(taken);
  await Promise.all(missing.map((key) => phone.store.remove(key)));
}

function readText(key: string, text: unknown): string | undefined {
  // With null as its engine the app couldn't start.
  return typeof text === 'string' && text !== 'null' ? withoutFiles(key, text) : undefined;
}
