/*
 * Reads and writes settings as texts in `phone.store`, and turns them back into values by the type
 * of their default. Reads go through `readValue`, which replaces missing or misshapen values by a
 * copy of the default. Writes change the store first, then the cache, and then emit
 * `EVENT_SETTING_CHANGED`, so listeners already find the new value. The list of enabled mini-apps,
 * the default persona and the engine set-ups have methods of their own, since they combine several
 * sources.
 */
import { inTurn } from '../../../phone/ports/inTurn.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { EVENT_SETTING_CHANGED } from '../../config/channels.ts';
import { INTENT_MODEL_FILE, LTM_SUMMARISER_PATH, REFERENCES_APP_PATH } from '../../config/folders.ts';
import { CLOUD_ONLY } from '../../config/release.ts';
import type { MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import { STT_MODELS, type STTModel } from '../../models/STTModels.ts';
import { DEFAULT_PERSONA, type InferenceSettings, type Persona } from '../../models/User.ts';
import { deviceEvents } from '../deviceEvents.ts';
import { BgeM3EmbeddingService } from '../memory/BgeM3EmbeddingService.ts';
import {
  ENABLED_APPS_SETTING,
  INFERENCE_SETTINGS,
  USER_SETTING_DEFAULTS,
  UserSettingKey,
  type UserSettings,
} from './UserSettingKey.ts';

type Key = keyof UserSettings;

/**
 * A set-up whose persona is certainly there, as `withPersona` fills it in.
 */
type SetUp = InferenceSettings & { persona: Persona };

/**
 * These keys aren't part of `UserSettings`: the persona is read and written directly in the store,
 * without the cache and without a change event of its own.
 */
export const PERSONA_KEYS = { name: 'user-name', desc: 'user-desc', profileImg: 'user-profile-image' };
export const EDITED_PROFILE_KEY = 'edited-profile';

/** The app's settings. Callers get copies, which they may change. */
export class UserSettingsService {
  /** For `getSettingCached`. */
  private static readonly cachedSettings = new Map<Key, Promise<unknown>>();

  static async getSetting<K extends Key>(key: K): Promise<UserSettings[K]> {
    return readValue(key, await phone.store.get(key));
  }

  static async getMultipleSettings<K extends Key>(keys: readonly K[]): Promise<Pick<UserSettings, K>> {
    // Without keys the store isn't asked at all.
    const texts = keys.length ? await phone.store.getMany([...keys]) : {};
    return Object.fromEntries(keys.map((key) => [key, readValue(key, texts[key])])) as Pick<UserSettings, K>;
  }

  /** Null removes the setting, so that it has its default again. */
  static async saveSetting<K extends Key>(key: K, value: UserSettings[K] | null | undefined): Promise<void> {
    if (value === null || value === undefined) return UserSettingsService.removeSetting(key);
    // Strings are stored bare and not as JSON, because `parseSettingValue` returns them unparsed.
    // Objects and lists become JSON.
    await phone.store.set(key, typeof value === 'object' ? JSON.stringify(value) : String(value));
    const { cachedSettings } = UserSettingsService;
    // Refreshes only what has been read through the cache before. The clone keeps later changes by
    // the caller out of the cached value.
    if (cachedSettings.has(key)) cachedSettings.set(key, Promise.resolve(structuredClone(value)));
    deviceEvents.emit(EVENT_SETTING_CHANGED, key);
  }

  static async removeSetting(key: Key): Promise<void> {
    await phone.store.remove(key);
    UserSettingsService.cachedSettings.delete(key);
    deviceEvents.emit(EVENT_SETTING_CHANGED, key);
  }

  /** Reads the store only once. Callers must not change the value. */
  static getSettingCached<K extends Key>(key: K): Promise<UserSettings[K]> {
    const { cachedSettings } = UserSettingsService;
    const known = cachedSettings.get(key);
    if (known) return known as Promise<UserSettings[K]>;
    const reading = UserSettingsService.getSetting(key);
    // Caches the promise before it settles, so calls made in the meantime share one read.
    cachedSettings.set(key, reading);
    // A failed read is forgotten, so the next call tries again. The present caller still gets the
    // error through `reading`.
    reading.catch(() => cachedSettings.delete(key));
    return reading;
  }

  /** Parses a stored text by the type of the key's default. */
  static parseSettingValue(key: string, text: string): unknown {
    // Undefined for an unknown key. Its text is then treated like a list or object: parsed as
    // JSON, or returned as it is if that fails.
    const initial = (USER_SETTING_DEFAULTS as Record<string, unknown>)[key];
    if (typeof initial === 'boolean') return text === 'true';
    if (typeof initial === 'number') return Number.parseFloat(text);
    if (typeof initial === 'string') return text;
    const value = parseJson(text);
    // A setting with the default null is a text, which may look like a number, or an object.
    return initial === null && typeof value !== 'object' ? text : value;
  }

  /** Screens of the enabled mini-apps. Three of them count by their downloaded files, whatever the list says. */
  static async getEnabledApps(): Promise<MiniAppName[]> {
    const [saved, hasAgents, hasReferences, hasEmbeddings, hasSummariser] = await Promise.all([
      UserSettingsService.getSettingCached(ENABLED_APPS_SETTING),
      phone.files.exists(INTENT_MODEL_FILE),
      phone.files.exists(REFERENCES_APP_PATH),
      BgeM3EmbeddingService.isModelDownloaded(),
      phone.files.exists(LTM_SUMMARISER_PATH),
    ]);
    // The cached list is shared, and `count` may push to its list, so it works on a copy.
    let apps = [...saved];
    // Makes the list agree with `enabled`: removes the screen, or appends it if it's missing, so
    // it isn't added twice.
    const count = (screen: MiniAppName, enabled: boolean) => {
      if (!enabled) apps = apps.filter((app) => app !== screen);
      else if (!apps.includes(screen)) apps.push(screen);
    };
    if (CLOUD_ONLY) count('VeyraCloudScreen', true);
    count('AgentsAppScreen', hasAgents);
    count('ReferencesAppScreen', hasReferences && hasEmbeddings);
    count('LongTermMemoryScreen', hasSummariser);
    return apps;
  }

  static async saveEnabledApps(apps: MiniAppName[]): Promise<void> {
    await UserSettingsService.saveSetting(ENABLED_APPS_SETTING, apps);
    // `saveSetting` refreshes the cache only if the key is already in it. This fills it in either
    // case, with a copy that the caller can't change.
    UserSettingsService.cachedSettings.set(ENABLED_APPS_SETTING, Promise.resolve([...apps]));
  }

  /** Changes the list and gives the new one. Concurrent changes wait for each other. */
  static changeEnabledApps(change: (apps: MiniAppName[]) => MiniAppName[]): Promise<MiniAppName[]> {
    // Reading and saving happen within one turn. Otherwise two changes could start from the same
    // list, and the later save would drop the earlier one. Direct calls of `saveEnabledApps` don't
    // wait for a turn.
    return inTurn(ENABLED_APPS_SETTING, async () => {
      const apps = change(await UserSettingsService.getEnabledApps());
      await UserSettingsService.saveEnabledApps(apps);
      return apps;
    });
  }

  static async getVoiceChatSTTModel(): Promise<STTModel> {
    const id = await UserSettingsService.getSetting(UserSettingKey.VOICE_CHAT_STT_MODEL);
    // The stored id may be null or unknown, so the first model serves as the default.
    return STT_MODELS.find((model) => model.id === id) ?? (STT_MODELS[0] as STTModel);
  }

  static async getDefaultPersona(): Promise<Persona> {
    const texts = await phone.store.getMany(Object.values(PERSONA_KEYS));
    const name = texts[PERSONA_KEYS.name] ?? null;
    // The name decides whether a persona has been saved. An empty name counts as saved; only a
    // missing one gives the default.
    if (name === null) return { ...DEFAULT_PERSONA };
    return {
      name,
      desc: texts[PERSONA_KEYS.desc] ?? DEFAULT_PERSONA.desc,
      profileImg: texts[PERSONA_KEYS.profileImg] ?? null,
    };
  }

  /** Also updates the global engine settings. */
  static async saveDefaultPersona(persona: Persona): Promise<void> {
    await phone.store.setMany({
      [PERSONA_KEYS.name]: persona.name ?? '',
      [PERSONA_KEYS.desc]: persona.desc ?? '',
      [PERSONA_KEYS.profileImg]: persona.profileImg ?? '',
      [EDITED_PROFILE_KEY]: 'true',
    });
    // Without a character id this gives the global set-up, so those attached to characters keep
    // their own personas.
    const [setUp] = await UserSettingsService.getInferenceSettings();
    await UserSettingsService.saveInferenceSettings({ ...setUp, persona });
  }

  /** The engine settings saved for a character, otherwise the global ones. */
  static async getInferenceSettings(characterId?: string | null): Promise<[SetUp, ...SetUp[]]> {
    const { SAVED_INFERENCE_SETTINGS } = UserSettingKey;
    const stored = await UserSettingsService.getMultipleSettings([SAVED_INFERENCE_SETTINGS, INFERENCE_SETTINGS]);
    // Compares whole ids after splitting: `custom-3,veyra` matches `custom-3` but not `custom-30`.
    // Without a character id nothing matches.
    const [first, ...others] = stored[SAVED_INFERENCE_SETTINGS]
      .filter(({ attachedCharId }) => characterId && attachedCharId?.split(',').includes(characterId))
      .map(withPersona);
    if (first) return [first, ...others];
    // The global set-up belongs to no character or preset, so ids that were stored with it are
    // cleared.
    return [withPersona({ ...stored[INFERENCE_SETTINGS], attachedCharId: null, samplerPresetId: null })];
  }

  /**
   * Only stores the global engine settings. `UserService.saveInferenceSettings` also clears the old engine's caches.
   */
  static async saveInferenceSettings(setUp: InferenceSettings): Promise<void> {
    await UserSettingsService.saveSetting(INFERENCE_SETTINGS, setUp);
  }
}

const withPersona = (setUp: InferenceSettings): SetUp => ({
  ...setUp,
  persona: setUp.persona ?? { ...DEFAULT_PERSONA },
});

function readValue<K extends Key>(key: K, text: string | null | undefined): UserSettings[K] {
  const initial = USER_SETTING_DEFAULTS[key];
  // A copy, because callers may change what they get, and the defaults are shared by the whole
  // app.
  if (text === null || text === undefined) return structuredClone(initial);
  const value = UserSettingsService.parseSettingValue(key, text);
  // A damaged value must not keep the app from starting.
  if (!hasTypeOf(value, initial)) return structuredClone(initial);
  // Null entries in a list would break code that reads their fields, as `getInferenceSettings`
  // does with `attachedCharId`.
  return (Array.isArray(value) ? value.filter((item) => item !== null) : value) as UserSettings[K];
}

/** Lists must be lists, and objects must be objects. */
function hasTypeOf(value: unknown, initial: unknown): boolean {
  // Only lists and objects are checked. The other kinds already got a fitting type when parsed,
  // and a null default says nothing about the shape.
  if (typeof initial !== 'object' || initial === null) return true;
  return typeof value === 'object' && value !== null && Array.isArray(value) === Array.isArray(initial);
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    // For a null default this text is the value itself. For a list or object it fails `hasTypeOf`,
    // so the default is used.
    return text;
  }
}
