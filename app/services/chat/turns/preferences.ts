import { EVENT_SETTING_CHANGED } from '../../../config/channels.ts';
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

const FOLLOWED: readonly string[] = [...SETTINGS, PreferenceKey.ENTER_KEY_SENDS];

export type ChatPreferences = Awaited<ReturnType<typeof readPreferences>>;

/** How the user wants chats to look and to feel. */
export async function readPreferences() {
  const [settings, enterKeySends, enabledApps] = await Promise.all([
    UserSettingsService.getMultipleSettings(SETTINGS),
    UserPreferences.getEnterKeyToSendMsg(),
    UserSettingsService.getEnabledApps(),
  ]);
  return { settings, enterKeySends, enabledApps };
}

export const hasOwnLook = ({ enabledApps }: ChatPreferences) => enabledApps.includes('WallpaperAppScreen');

/** Gives the picture or video that the user has put behind all his chats, when he has. Nobody waits for it. */
export function showWallpaper(preferences: ChatPreferences, show: (address: string) => void): void {
  if (!hasOwnLook(preferences)) return;
  findWallpaper().then(
    (address) => address && show(address),
    (error) => console.warn('The wallpaper was not found:', error),
  );
}

/** What holds in every kind of chat. */
export function applyHabits(core: ChatCore, { settings, enterKeySends }: ChatPreferences): void {
  core.haptics = settings[UserSettingKey.CHAT_HAPTICS];
  core.set({ keepScrollAtBottom: settings[UserSettingKey.KEEP_CHAT_SCROLL_AT_BOTTOM], enterKeySends });
}

/** What the user changes works in an open chat at once, until the returned function is called. */
export function followPreferences(apply: (preferences: ChatPreferences) => void): () => void {
  return deviceEvents.on(EVENT_SETTING_CHANGED, (key) => {
    if (FOLLOWED.includes(key)) readPreferences().then(apply, console.error);
  });
}
