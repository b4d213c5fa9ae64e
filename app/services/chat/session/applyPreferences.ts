import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { applyCommonPreferences, type ChatPreferences, hasWallpaperApp } from '../turns/preferences.ts';
import type { SessionCore } from './SessionCore.ts';

export function applyPreferences(core: SessionCore, preferences: ChatPreferences): void {
  const { settings } = preferences;
  applyCommonPreferences(core, preferences);
  core.set({ minimisesChat: settings[UserSettingKey.UI_VOICE_CHAT_MINIMISE_CHAT] });
  if (!hasWallpaperApp(preferences)) return;
  // "" when the user has cleared a colour.
  const body = settings[UserSettingKey.CHAT_TEXT_COLOUR] || null;
  const emphasis = settings[UserSettingKey.CHAT_TEXT_ACCENT_COLOUR] || null;
  core.set({
    userColours: { body, emphasis },
    characterColours: { body: settings[UserSettingKey.CHAT_TEXT_CHAR_COLOUR] || body, emphasis },
    coverOpacity: settings[UserSettingKey.CHAT_BG_COVER_OPACITY],
  });
}
