import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { tell, tellError } from '../utils/alerts.ts';
import { CharacterSelectionScreenLayout } from './UserPreferences.ts';
import { UserService } from './UserService.ts';
import { type StartScreen, USER_SETTING_DEFAULTS, UserSettingKey, type UserSettings } from './UserSettingKey.ts';
import { UserSettingsService } from './UserSettingsService.ts';

export interface PreferenceValues {
  layout: CharacterSelectionScreenLayout;
  hidesPresetCharacters: boolean;
  enterKeySends: boolean;
  smallAppIcons: boolean;
  startScreen: StartScreen;
  biometricLock: boolean;
  showsNsfw: boolean;
  keepsScrollAtBottom: boolean;
  haptics: boolean;
  /** Null follows the device. */
  language: string | null;
}

type Name = keyof PreferenceValues;

const SETTINGS = {
  hidesPresetCharacters: UserSettingKey.HIDE_PRESET_CHARACTERS,
  startScreen: UserSettingKey.START_SCREEN,
  biometricLock: UserSettingKey.LOCK_APP_BIOMETRIC,
  showsNsfw: UserSettingKey.SHOW_NSFW,
  keepsScrollAtBottom: UserSettingKey.KEEP_CHAT_SCROLL_AT_BOTTOM,
  haptics: UserSettingKey.CHAT_HAPTICS,
  language: UserSettingKey.UI_LANGUAGE,
} as const;

const BESIDE = {
  layout: UserService.setCharacterSelectionLayout,
  enterKeySends: UserService.setEnterKeyToSendMsg,
  smallAppIcons: UserService.setSmallAppIconsSetting,
};

const NOT_ENROLLED =
  'Biometrics is not available on this device. Please set a fingerprint, face, or PIN in your device settings.';

/** The preferences of the settings page. Each is saved when it is changed; one that can't be saved goes back. */
export class Preferences {
  readonly state = createStore<{ isLoaded: boolean; values: PreferenceValues }>(() => ({
    isLoaded: false,
    values: {
      ...(fromSettings(USER_SETTING_DEFAULTS) as PreferenceValues),
      layout: CharacterSelectionScreenLayout.GRID,
      enterKeySends: true,
      smallAppIcons: false,
    },
  }));
  private saved = this.state.getState().values;

  constructor(private readonly translate: (text: string) => string = (text) => text) {}

  /** What can't be read shows as it is at first. */
  async load(): Promise<void> {
    try {
      const [layout, enterKeySends, smallAppIcons, settings] = await Promise.all([
        UserService.getCharacterSelectionLayout(),
        UserService.getEnterKeyToSendMsg(),
        UserService.getSmallAppIconsSetting(),
        UserSettingsService.getMultipleSettings(Object.values(SETTINGS)),
      ]);
      this.saved = { ...this.saved, ...fromSettings(settings), layout, enterKeySends, smallAppIcons };
    } catch (error) {
      tellError(error, this.translate);
    }
    this.state.setState({ isLoaded: true, values: this.saved });
  }

  async change<Changed extends Name>(name: Changed, value: PreferenceValues[Changed]): Promise<boolean> {
    this.show(name, value);
    try {
      await save(name, value);
      this.saved = { ...this.saved, [name]: value };
      return true;
    } catch (error) {
      // Unless the user has already chosen something else.
      if (this.state.getState().values[name] === value) this.show(name, this.saved[name]);
      tellError(error, this.translate);
      return false;
    }
  }

  /** Without anything enrolled nobody could unlock the app. */
  async toggleUseAppLockBiometrics(isOn: boolean): Promise<void> {
    try {
      if (isOn && !(await phone.biometrics.isEnrolled())) {
        return tell(this.translate('Error'), this.translate(NOT_ENROLLED));
      }
    } catch (error) {
      return tellError(error, this.translate);
    }
    await this.change('biometricLock', isOn);
  }

  async pickUILanguage(code: string): Promise<void> {
    if (code === this.state.getState().values.language || !(await this.change('language', code))) return;
    const { translate } = this;
    tell(translate('UI Language changed'), translate('Please restart the app for the language change to take effect.'));
  }

  private show<Changed extends Name>(name: Changed, value: PreferenceValues[Changed]): void {
    this.state.setState(({ values }) => ({ values: { ...values, [name]: value } }));
  }
}

function fromSettings(settings: Partial<UserSettings>): Partial<PreferenceValues> {
  return Object.fromEntries(Object.entries(SETTINGS).map(([name, key]) => [name, settings[key]]));
}

function save(name: Name, value: unknown): Promise<void> {
  if (name in BESIDE) return BESIDE[name as keyof typeof BESIDE](value as never);
  return UserSettingsService.saveSetting(SETTINGS[name as keyof typeof SETTINGS], value as never);
}
