import { phone } from '../../../phone/ports/phone.ts';
import { PreferenceKey } from '../settings/UserPreferences.ts';
import { INFERENCE_SETTINGS, UserSettingKey } from '../settings/UserSettingKey.ts';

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

const KEYS = [
  ...Object.values(UserSettingKey).filter((key) => !OF_THIS_MACHINE.has(key)),
  ...Object.values(PreferenceKey),
  INFERENCE_SETTINGS,
  'character-order-settings',
];

export async function readSettingTexts(): Promise<SettingTexts> {
  const texts = Object.entries(await phone.store.getMany(KEYS));
  return Object.fromEntries(texts.filter((entry): entry is [string, string] => entry[1] !== null));
}

/** What was never set is not set again. Other keys in the texts mean nothing. */
export async function saveSettingTexts(texts: SettingTexts): Promise<void> {
  const isGiven = (key: string) => Object.hasOwn(texts, key) && typeof texts[key] === 'string';
  await phone.store.setMany(Object.fromEntries(KEYS.filter(isGiven).map((key) => [key, texts[key] as string])));
  await Promise.all(KEYS.filter((key) => !isGiven(key)).map((key) => phone.store.remove(key)));
}
