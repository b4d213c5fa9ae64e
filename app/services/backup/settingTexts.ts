import { phone } from '../../../phone/ports/phone.ts';
import { OWN_SERVERS } from '../agents/mcp/ownServers.ts';
import { MCP_TOKENS } from '../agents/mcp/tokens.ts';
import { PreferenceKey } from '../settings/UserPreferences.ts';
import { INFERENCE_SETTINGS, UserSettingKey } from '../settings/UserSettingKey.ts';
import { keysOfUnfinishedWork, withoutFiles } from './unfinishedWork.ts';

/** Settings as they are stored, by key. */
export type SettingTexts = Record<string, string>;

/** What depends on this machine stays with it. */
const OF_THIS_MACHINE = new Set<string>([
  UserSettingKey.LOCK_APP_BIOMETRIC,
  UserSettingKey.LLM_CONTENT_URIS,
  UserSettingKey.GPU_DEVICE,
  UserSettingKey.NGL,
  UserSettingKey.HA_DEVICES,
  UserSettingKey.VOICE_CHAT_USE_ACCELERATOR,
]);

/** What single screens keep for themselves: orders, filters, the user's sign. */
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

const KEYS = [
  ...Object.values(UserSettingKey).filter((key) => !OF_THIS_MACHINE.has(key)),
  ...Object.values(PreferenceKey),
  INFERENCE_SETTINGS,
  ...OF_SCREENS,
];

export async function readSettingTexts(): Promise<SettingTexts> {
  const stored = Object.entries(await phone.store.getMany([...KEYS, ...(await keysOfUnfinishedWork())]));
  return Object.fromEntries(stored.filter((entry): entry is [string, string] => entry[1] !== null));
}

/** What was never set is not set again. Other keys in the texts mean nothing. */
export async function saveSettingTexts(texts: SettingTexts): Promise<void> {
  const taken: SettingTexts = {};
  const missing: string[] = [];
  for (const key of [...KEYS, ...(await keysOfUnfinishedWork())]) {
    const text = Object.hasOwn(texts, key) ? readText(key, texts[key]) : undefined;
    if (text === undefined) missing.push(key);
    else taken[key] = text;
  }
  await phone.store.setMany(taken);
  await Promise.all(missing.map((key) => phone.store.remove(key)));
}

function readText(key: string, text: unknown): string | undefined {
  // Nothing is stored as null: the app couldn't start with such an engine.
  return typeof text === 'string' && text !== 'null' ? withoutFiles(key, text) : undefined;
}
