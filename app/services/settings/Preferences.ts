/*
 * Ties the controls of the settings page to what is stored, and adds checks before sensitive
 * changes. `FIELDS` says where each value comes from and goes to, while `SettingsForm` shows,
 * stores and rolls back. The switch for the lock and the choice of language both end in the
 * overridden `changeNow`, so they pass the same demand to unlock as a direct change.
 */
import { phone } from '../../../phone/ports/phone.ts';
import { interfaceLanguage, t } from '../../i18n/translation.ts';
import { appLock } from '../startup/AppLock.ts';
import { isConfirmed, tell, tellError } from '../utils/alerts.ts';
import { choiceField, type FormValues, preferenceField, SettingsForm } from './SettingsForm.ts';
import { CharacterSelectionScreenLayout, UserPreferences } from './UserPreferences.ts';
import { UserSettingKey } from './UserSettingKey.ts';

/**
 * The first argument of a preference is shown until `load` is done, so it has to equal the
 * fallback of its getter, as `true` does for `enterKeySends`.
 */
const FIELDS = {
  layout: preferenceField(
    CharacterSelectionScreenLayout.GRID,
    UserPreferences.getCharacterSelectionLayout,
    UserPreferences.setCharacterSelectionLayout,
  ),
  hidesPresetCharacters: choiceField(UserSettingKey.HIDE_PRESET_CHARACTERS),
  enterKeySends: preferenceField(true, UserPreferences.getEnterKeyToSendMsg, UserPreferences.setEnterKeyToSendMsg),
  smallAppIcons: preferenceField(
    false,
    UserPreferences.getSmallAppIconsSetting,
    UserPreferences.setSmallAppIconsSetting,
  ),
  startScreen: choiceField(UserSettingKey.START_SCREEN),
  biometricLock: choiceField(UserSettingKey.LOCK_APP_BIOMETRIC),
  showsNsfw: choiceField(UserSettingKey.SHOW_NSFW),
  keepsScrollAtBottom: choiceField(UserSettingKey.KEEP_CHAT_SCROLL_AT_BOTTOM),
  haptics: choiceField(UserSettingKey.CHAT_HAPTICS),
  /** Null: the device's language. */
  language: choiceField(UserSettingKey.UI_LANGUAGE),
};

type Values = FormValues<typeof FIELDS>;

const NOT_OFFERED =
  "This browser can't check a fingerprint, face or PIN on this computer, so Veyra can't be locked here.";

const NOT_UNLOCKED = 'Only whoever can unlock Veyra may change this.';

/** The preferences of the settings page. Each is stored when it is changed. */
export class Preferences extends SettingsForm<typeof FIELDS> {
  constructor() {
    super(FIELDS);
  }

  override async changeNow<Name extends keyof Values>(name: Name, value: Values[Name]): Promise<boolean> {
    // Just the loosening direction asks: `showsNsfw` going on or `biometricLock` going off. The
    // opposite changes go straight through.
    const needsUnlock = (name === 'showsNsfw' && value) || (name === 'biometricLock' && !value);
    // The refusal comes before anything is shown or stored, so the control keeps its value.
    if (needsUnlock && !(await appLock.localAuth())) {
      tell('Error', NOT_UNLOCKED);
      return false;
    }
    return super.changeNow(name, value);
  }

  /** It stays off if the user cancels the browser's prompt: the app could not be unlocked. */
  async toggleUseAppLockBiometrics(isOn: boolean): Promise<void> {
    try {
      if (isOn && !(await phone.biometrics.isOffered())) return tell('Error', NOT_OFFERED);
      if (isOn && !(await phone.biometrics.isEnrolled())) return;
    } catch (error) {
      return tellError(error);
    }
    await this.changeNow('biometricLock', isOn);
  }

  async pickUILanguage(code: string): Promise<void> {
    if (code === this.values.language || !(await this.changeNow('language', code))) return;
    // With English in use, going from null to 'en' is stored but needs no restart.
    if (code === interfaceLanguage()) return;
    const text = t('Please restart the app for the language change to take effect.');
    // The choice is already stored here, so declining merely leaves the restart to the user.
    if (await isConfirmed('UI Language changed', text, { text: 'Restart Now' })) {
      await phone.VeyraNativeUtils.forceRestart();
    }
  }
}
