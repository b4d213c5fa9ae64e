import { EVENT_SETTING_CHANGED } from '../../../config/channels.ts';
import type { Character } from '../../../models/characters/Character.ts';
import { SAMPLER_FIELDS } from '../../advanced/numberFields.ts';
import { isOneHidden, readLibrary } from '../../characters/getAllCharacters.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import { findWallpaper } from '../../settings/findWallpaper.ts';
import { PreferenceKey, UserPreferences } from '../../settings/UserPreferences.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import type { ChatCore } from './ChatCore.ts';

const SETTINGS = [
  UserSettingKey.CHAT_HAPTICS,
  UserSettingKey.KEEP_CHAT_SCROLL_AT_BOTTOM,
  UserSettingKey.CHAT_TEXT_COLOUR,
  UserSettingKey.CHAT_TEXT_ACCENT_COLOUR,
  UserSettingKey.CHAT_TEXT_CHAR_COLOUR,
  UserSettingKey.CHAT_BG_COVER_OPACITY,
  UserSettingKey.UI_VOICE_CHAT_MINIMISE_CHAT,
] as const;

const SAMPLER: readonly string[] = [
  UserSettingKey.SAMPLER_PRESETS,
  ...Object.values(SAMPLER_FIELDS).map(({ key }) => key),
];
/** One change of a form stores several settings, one after another. */
const ALL_STORED_MS = 200;

const FOLLOWED: readonly string[] = [...SETTINGS, PreferenceKey.ENTER_KEY_SENDS];

export type ChatPreferences = Awaited<ReturnType<typeof readPreferences>>;

export async function readPreferences() {
  const [settings, enterKeySends, enabledApps] = await Promise.all([
    UserSettingsService.getMultipleSettings(SETTINGS),
    UserPreferences.getEnterKeyToSendMsg(),
    UserSettingsService.getEnabledApps(),
  ]);
  return { settings, enterKeySends, enabledApps };
}

export const hasWallpaperApp = ({ enabledApps }: ChatPreferences) => enabledApps.includes('WallpaperAppScreen');

/** Finds the picture or video that the user has chosen as background of all chats. Returns at once. */
export function showWallpaper(preferences: ChatPreferences, show: (address: string) => void): void {
  if (!hasWallpaperApp(preferences)) return;
  findWallpaper().then(
    (address) => address && show(address),
    (error) => console.warn('The wallpaper was not found:', error),
  );
}

/** Those that every kind of chat has. */
export function applyCommonPreferences(core: ChatCore, { settings, enterKeySends }: ChatPreferences): void {
  core.haptics = settings[UserSettingKey.CHAT_HAPTICS];
  core.set({ keepScrollAtBottom: settings[UserSettingKey.KEEP_CHAT_SCROLL_AT_BOTTOM], enterKeySends });
}

/** Applies changed preferences to an open chat, until the returned function is called. */
export function followPreferences(apply: (preferences: ChatPreferences) => void): () => void {
  return deviceEvents.on(EVENT_SETTING_CHANGED, (key) => {
    if (FOLLOWED.includes(key)) readPreferences().then(apply, console.error);
  });
}

/** Closes a chat when one of its characters becomes hidden, until the returned function is called. */
export function closeWhenHidden(core: ChatCore, characters: readonly Character[]): () => void {
  const ids = characters.map(({ id }) => id);
  const check = async () => {
    if (isOneHidden(ids, await readLibrary())) await core.request({ kind: 'close' });
  };
  return deviceEvents.on(EVENT_SETTING_CHANGED, (key) => {
    if (key === UserSettingKey.SHOW_NSFW) check().catch(console.error);
  });
}

/** Restarts the engine after a change of its sampler settings, until the returned function is called. */
export function followSampler(restart: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stop = deviceEvents.on(EVENT_SETTING_CHANGED, (key) => {
    if (!SAMPLER.includes(key)) return;
    clearTimeout(timer);
    timer = setTimeout(restart, ALL_STORED_MS);
  });
  return () => {
    stop();
    clearTimeout(timer);
  };
}
