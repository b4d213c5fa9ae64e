/*
 * Defines how the settings for the look of chats are read from input, and hands these fields to
 * the general settings form. Colours and the opacity are checked and give either a value or an
 * error; the choice about minimising the chat has no check of its own.
 */
import { readDecimal } from '../utils/numbers.ts';
import { choiceField, type SettingField, SettingsForm, textField } from './SettingsForm.ts';
import type { Reading } from './typedValues.ts';
import { UserSettingKey } from './UserSettingKey.ts';

const { CHAT_TEXT_COLOUR, CHAT_TEXT_ACCENT_COLOUR, CHAT_TEXT_CHAR_COLOUR } = UserSettingKey;
const { CHAT_BG_COVER_OPACITY, UI_VOICE_CHAT_MINIMISE_CHAT } = UserSettingKey;

export type ColourKey = typeof CHAT_TEXT_COLOUR | typeof CHAT_TEXT_ACCENT_COLOUR | typeof CHAT_TEXT_CHAR_COLOUR;

const HEX_COLOUR = /^#[0-9A-Fa-f]{6}$/;

const colourField = (key: ColourKey): SettingField<ColourKey, string | null> => ({
  ...choiceField(key),
  // Null and an empty string pass unchecked, so a colour can be unset. "#12ab3F" is accepted;
  // "#fff" and "12ab3F" are errors.
  read: (colour) =>
    colour && !HEX_COLOUR.test(colour)
      ? { error: 'Invalid hex colour; must be in the format #RRGGBB' }
      : { value: colour },
});

function readOpacity(text: string): Reading<number> {
  const value = readDecimal(text);
  // Both limits are allowed. NaN fails both comparisons and so gives the error as well.
  return value >= 0 && value <= 1 ? { value } : { error: 'Invalid opacity; must be a number between 0 and 1' };
}

const FIELDS = {
  [CHAT_TEXT_COLOUR]: colourField(CHAT_TEXT_COLOUR),
  [CHAT_TEXT_ACCENT_COLOUR]: colourField(CHAT_TEXT_ACCENT_COLOUR),
  [CHAT_TEXT_CHAR_COLOUR]: colourField(CHAT_TEXT_CHAR_COLOUR),
  [CHAT_BG_COVER_OPACITY]: textField(CHAT_BG_COVER_OPACITY, readOpacity),
  [UI_VOICE_CHAT_MINIMISE_CHAT]: choiceField(UI_VOICE_CHAT_MINIMISE_CHAT),
};

/** The colours of chats, and what covers their backgrounds. */
export class ChatLook extends SettingsForm<typeof FIELDS> {
  constructor() {
    super(FIELDS, { checksTyping: false });
  }
}
