import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { tell, tellError, tellInvalidSettings } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { readDecimal } from '../utils/numbers.ts';
import { getFilenameWithExtFromPath } from '../utils/paths.ts';
import { requirePicture } from '../utils/pickedImages.ts';
import { findWallpaper, WALLPAPER_FOLDER } from './findWallpaper.ts';
import { USER_SETTING_DEFAULTS, UserSettingKey } from './UserSettingKey.ts';
import { UserSettingsService } from './UserSettingsService.ts';

const { CHAT_TEXT_COLOUR, CHAT_TEXT_ACCENT_COLOUR, CHAT_TEXT_CHAR_COLOUR } = UserSettingKey;
const { CHAT_BG_COVER_OPACITY, UI_VOICE_CHAT_MINIMISE_CHAT } = UserSettingKey;

const COLOURS = [CHAT_TEXT_COLOUR, CHAT_TEXT_ACCENT_COLOUR, CHAT_TEXT_CHAR_COLOUR] as const;
export type ColourKey = (typeof COLOURS)[number];

/** As the fields hold them. */
interface Fields extends Record<ColourKey, string | null> {
  [CHAT_BG_COVER_OPACITY]: string;
  [UI_VOICE_CHAT_MINIMISE_CHAT]: boolean;
}

type Errors = Partial<Record<keyof Fields, string>>;

interface ChatLookState {
  isLoaded: boolean;
  /** A "file://" address. */
  wallpaper: string | null;
  fields: Fields;
  errors: Errors;
}

const HEX_COLOUR = /^#[0-9A-Fa-f]{6}$/;

/** How chats look: the wallpaper, which is kept at once, and colours, which are kept when the screen is left. */
export class ChatLook {
  private stored = toFields(USER_SETTING_DEFAULTS);
  readonly state = createStore<ChatLookState>(() => ({
    isLoaded: false,
    wallpaper: null,
    fields: this.stored,
    errors: {},
  }));

  constructor(private readonly translate: (text: string) => string = (text) => text) {}

  async load(): Promise<void> {
    await Promise.all([this.loadWallpaper(), this.loadFields()]);
    this.state.setState({ isLoaded: true, fields: this.stored });
  }

  /** The chosen picture takes the place of the old one once it is stored. */
  async selectCharacterBgImage(): Promise<void> {
    const { wallpaper: before } = this.state.getState();
    try {
      const { files } = await phone.images.pick({ media: 'photos' });
      const uri = files[0]?.uri;
      if (!uri) return;
      await requirePicture(uri);
      this.state.setState({ wallpaper: uri });
      const path = `${WALLPAPER_FOLDER}/${getFilenameWithExtFromPath(uri)}`;
      await phone.files.makeFolder(WALLPAPER_FOLDER);
      await phone.files.copy(uri, path);
      const others = (await phone.files.list(WALLPAPER_FOLDER)).filter((file) => file.path !== path);
      await Promise.all(others.map((file) => phone.files.delete(file.path)));
      const { translate } = this;
      tell(translate('Wallpaper updated'), translate('Please restart the app for the wallpaper to take effect.'));
    } catch (error) {
      this.state.setState({ wallpaper: before });
      tellError(error, this.translate);
    }
  }

  change<Key extends keyof Fields>(key: Key, value: Fields[Key]): void {
    this.state.setState(({ fields }) => ({ fields: { ...fields, [key]: value } }));
  }

  /** Whether the screen may be left. What was changed is saved then. */
  leave(): boolean {
    const { fields } = this.state.getState();
    const errors = validateSettings(fields);
    this.state.setState({ errors });
    if (Object.keys(errors).length) {
      tellInvalidSettings(this.translate);
      return false;
    }
    this.save(fields).catch((error) => tellError(error, this.translate));
    return true;
  }

  private async save(fields: Fields): Promise<void> {
    const changed = (Object.keys(fields) as (keyof Fields)[]).filter((key) => fields[key] !== this.stored[key]);
    this.stored = fields;
    await Promise.all(
      changed.map((key) => {
        const value = key === CHAT_BG_COVER_OPACITY ? readDecimal(fields[key]) : fields[key];
        return UserSettingsService.saveSetting(key, value);
      }),
    );
  }

  private async loadWallpaper(): Promise<void> {
    try {
      this.state.setState({ wallpaper: (await findWallpaper()) ?? null });
    } catch (error) {
      tell(this.translate('Error'), `Error reading path: ${WALLPAPER_FOLDER}. Error: ${messageOf(error)}`);
    }
  }

  /** What can't be read stays as it is, unless the user changes it. */
  private async loadFields(): Promise<void> {
    try {
      const keys = [...COLOURS, CHAT_BG_COVER_OPACITY, UI_VOICE_CHAT_MINIMISE_CHAT] as const;
      this.stored = toFields(await UserSettingsService.getMultipleSettings(keys));
    } catch (error) {
      tellError(error, this.translate);
    }
  }
}

type Stored = Pick<typeof USER_SETTING_DEFAULTS, keyof Fields>;

function toFields(stored: Stored): Fields {
  return {
    [CHAT_TEXT_COLOUR]: stored[CHAT_TEXT_COLOUR],
    [CHAT_TEXT_ACCENT_COLOUR]: stored[CHAT_TEXT_ACCENT_COLOUR],
    [CHAT_TEXT_CHAR_COLOUR]: stored[CHAT_TEXT_CHAR_COLOUR],
    [CHAT_BG_COVER_OPACITY]: String(stored[CHAT_BG_COVER_OPACITY]),
    [UI_VOICE_CHAT_MINIMISE_CHAT]: stored[UI_VOICE_CHAT_MINIMISE_CHAT],
  };
}

function validateSettings(fields: Fields): Errors {
  const errors: Errors = {};
  for (const key of COLOURS) {
    const colour = fields[key];
    if (colour && !HEX_COLOUR.test(colour)) errors[key] = 'Invalid hex colour; must be in the format #RRGGBB';
  }
  const opacity = readDecimal(fields[CHAT_BG_COVER_OPACITY]);
  if (!(opacity >= 0 && opacity <= 1)) {
    errors[CHAT_BG_COVER_OPACITY] = 'Invalid opacity; must be a number between 0 and 1';
  }
  return errors;
}
