import { createStore } from 'zustand/vanilla';
import { showAndStore } from '../../settings/showAndStore.ts';
import { USER_SETTING_DEFAULTS, UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { tellError, tellInvalidSettings } from '../../utils/alerts.ts';
import { readWhole } from '../../utils/numbers.ts';
import { debounce } from '../../utils/values.ts';

const KEYS = {
  useNative: UserSettingKey.VOICE_CHAT_USE_NATIVE,
  enableSecondPass: UserSettingKey.VOICE_CHAT_ENABLE_SECOND_PASS,
  locale: UserSettingKey.VOICE_CHAT_NATIVE_STT_LOCALE,
  whisperLanguage: UserSettingKey.VOICE_CHAT_WHISPER_LANG,
  idleTimeout: UserSettingKey.VOICE_CHAT_IDLE_TIMEOUT,
  idlePrompt: UserSettingKey.VOICE_CHAT_IDLE_PROMPT,
} as const;
const CHECK_AFTER_MS = 500;

interface Typed {
  /** Of the phone's own recogniser; empty for the language of the app. */
  locale: string;
  whisperLanguage: string;
  /** In seconds. */
  idleTimeout: string;
  idlePrompt: string;
}

interface ListeningSettingsState extends Typed {
  useNative: boolean;
  enableSecondPass: boolean;
  error?: string;
}

/** How the user is heard. The next recogniser that is made follows it. */
export class ListeningSettings {
  readonly state = createStore<ListeningSettingsState>(() => ({
    useNative: USER_SETTING_DEFAULTS[KEYS.useNative],
    enableSecondPass: USER_SETTING_DEFAULTS[KEYS.enableSecondPass],
    locale: '',
    whisperLanguage: USER_SETTING_DEFAULTS[KEYS.whisperLanguage],
    idleTimeout: String(USER_SETTING_DEFAULTS[KEYS.idleTimeout]),
    idlePrompt: USER_SETTING_DEFAULTS[KEYS.idlePrompt],
  }));
  /** What the user has changed, which no stored value replaces. */
  private changes: Partial<ListeningSettingsState> = {};
  private readonly checkSoon = debounce(() => this.check(), CHECK_AFTER_MS);

  async open(): Promise<void> {
    try {
      const stored = await UserSettingsService.getMultipleSettings(Object.values(KEYS));
      this.state.setState({
        useNative: stored[KEYS.useNative],
        enableSecondPass: stored[KEYS.enableSecondPass],
        locale: stored[KEYS.locale] ?? '',
        whisperLanguage: stored[KEYS.whisperLanguage],
        idleTimeout: String(stored[KEYS.idleTimeout]),
        idlePrompt: stored[KEYS.idlePrompt],
        ...this.changes,
      });
    } catch (error) {
      tellError(error);
    }
  }

  /** Stored at once. */
  switch(name: 'useNative' | 'enableSecondPass', value: boolean): Promise<boolean> {
    const change = { [name]: value };
    this.changes = { ...this.changes, ...change };
    return showAndStore(this.state, change, () => UserSettingsService.saveSetting(KEYS[name], value));
  }

  /** Stored when the screen is left. */
  type(change: Partial<Typed>): void {
    this.changes = { ...this.changes, ...change };
    this.state.setState(change);
    if (change.idleTimeout !== undefined) this.checkSoon();
  }

  private check(): boolean {
    const isValid = readWhole(this.state.getState().idleTimeout) >= 0;
    this.state.setState({ error: isValid ? undefined : 'Please enter a valid number greater than 0.' });
    return isValid;
  }

  /** For every removal of the screen, before it happens. False: it stays, and the user is told. */
  leave(): boolean {
    if (!this.check()) {
      tellInvalidSettings();
      return false;
    }
    this.save().catch(tellError);
    return true;
  }

  private async save(): Promise<void> {
    const { locale, whisperLanguage, idleTimeout, idlePrompt } = this.changes;
    const save = UserSettingsService.saveSetting;
    if (locale !== undefined) await save(KEYS.locale, locale);
    if (whisperLanguage !== undefined) await save(KEYS.whisperLanguage, whisperLanguage);
    if (idleTimeout !== undefined) await save(KEYS.idleTimeout, readWhole(idleTimeout));
    if (idlePrompt !== undefined) await save(KEYS.idlePrompt, idlePrompt);
  }
}
