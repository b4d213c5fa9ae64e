import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { type ChatPreferences, hasOwnLook } from '../turns/preferences.ts';
import type { SessionCore } from './SessionCore.ts';

export function applyPreferences(core: SessionCore, preferences: ChatPreferences): void {
  const { settings, enterKeySends } = preferences;
  core.haptics = settings[UserSettingKey.CHAT_HAPTICS];
  core.set({
    keepScrollAtBottom: settings[UserSettingKey.KEEP_CHAT_SCROLL_AT_BOTTOM],
    minimisesChat: settings[UserSettingKey.UI_VOICE_CHAT_MINIMISE_CHAT],
    enterKeySends,
  });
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
