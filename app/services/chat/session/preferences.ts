/*
 * Reads the user's chat settings, puts them into a session and does so again whenever one of them
 * changes. Behaviour such as haptics and scrolling applies in any case, but colours and cover only
 * while the wallpaper app is enabled.
 */
import { EVENT_SETTING_CHANGED } from '../../../config/channels.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import { PreferenceKey, UserPreferences } from '../../settings/UserPreferences.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import type { SessionCore } from './SessionCore.ts';

const SETTINGS = [
  UserSettingKey.CHAT_HAPTICS,
  UserSettingKey.KEEP_CHAT_SCROLL_AT_BOTTOM,
  UserSettingKey.CHAT_TEXT_COLOUR,
  UserSettingKey.CHAT_TEXT_ACCENT_COLOUR,
  UserSettingKey.CHAT_TEXT_CHAR_COLOUR,
  UserSettingKey.CHAT_BG_COVER_OPACITY,
] as const;

/**
 * Keys of both stores arrive by the same event, so they are compared in one list of plain strings.
 */
const FOLLOWED: readonly string[] = [...SETTINGS, PreferenceKey.ENTER_KEY_SENDS];

type ChatPreferences = Awaited<ReturnType<typeof readPreferences>>;

/** How the user wants chats to look and to feel. */
export async function readPreferences() {
  // The three reads run side by side, and if one fails, nothing is applied.
  const [settings, enterKeySends, enabledApps] = await Promise.all([
    UserSettingsService.getMultipleSettings(SETTINGS),
    UserPreferences.getEnterKeyToSendMsg(),
    UserSettingsService.getEnabledApps(),
  ]);
  return { settings, enterKeySends, enabledApps };
}

export const hasOwnLook = ({ enabledApps }: ChatPreferences) => enabledApps.includes('WallpaperAppScreen');

export function applyPreferences(core: SessionCore, preferences: ChatPreferences): void {
  const { settings, enterKeySends } = preferences;
  core.haptics = settings[UserSettingKey.CHAT_HAPTICS];
  core.set({ keepScrollAtBottom: settings[UserSettingKey.KEEP_CHAT_SCROLL_AT_BOTTOM], enterKeySends });
  // Without the app the colours already in the state stay as they are, because nothing is set for
  // them.
  if (!hasOwnLook(preferences)) return;
  // A colour that the user has emptied is "".
  const body = settings[UserSettingKey.CHAT_TEXT_COLOUR] || null;
  // Null stands for a colour that isn't chosen. The character's text falls back on the user's
  // colour: with "#fff" for the user and "" for the character, both become "#fff".
  const emphasis = settings[UserSettingKey.CHAT_TEXT_ACCENT_COLOUR] || null;
  core.set({
    userColours: { body, emphasis },
    characterColours: { body: settings[UserSettingKey.CHAT_TEXT_CHAR_COLOUR] || body, emphasis },
    coverOpacity: settings[UserSettingKey.CHAT_BG_COVER_OPACITY],
  });
}

/** What the user changes works in an open chat at once, until the returned function is called. */
export function followPreferences(core: SessionCore): () => void {
  return deviceEvents.on(EVENT_SETTING_CHANGED, (key) => {
    // Changes of other settings cause no reading.
    if (!FOLLOWED.includes(key)) return;
    // All preferences are read anew, not just the changed one, since they depend on each other.
    // When reading fails, the chat keeps what it has.
    readPreferences().then((preferences) => applyPreferences(core, preferences), console.error);
  });
}
