import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { applyHabits, type ChatPreferences, hasOwnLook } from '../turns/preferences.ts';
import type { SessionCore } from './SessionCore.ts';

export function applyPreferences(core: SessionCore, preferences: ChatPreferences): void {
  const { settings } = preferences;
  applyHabits(core, preferences);
  core.set({ minimisesChat: settings[UserSettingKey.UI_VOICE_CHAT_MINIMISE_CHAT] });
  if (!hasOwnLook(preferences)) return;
  // A colour that the user has emptied is "".
  const body = settings[UserSettingKey.CHAT_TEXT_COLOUR] || null;
  const emphasis = settings[UserSettingKey.CHAT_TEXT_ACCENT_COLOUR] || null;
  core.set({
    userColours: { body, emphasis },
    characterColours: { body: settings[UserSettingKey.CHAT_TEXT_CHAR_COLOUR] || body, emphasis },
    coverOpacity: settings[UserSettingKey.CHAT_BG_COVER_OPACITY],
  });
}
