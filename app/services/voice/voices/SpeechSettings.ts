import { createStore } from 'zustand/vanilla';
import type { TTSVoice } from '../../../models/TTSVoices.ts';
import { showAndStore } from '../../settings/showAndStore.ts';
import { USER_SETTING_DEFAULTS, UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { tellError, tellInvalidSettings } from '../../utils/alerts.ts';
import { readWhole } from '../../utils/numbers.ts';
import { debounce } from '../../utils/values.ts';
import { TTSService } from '../TTSService.ts';

const { VOICE_CHAT_DEFAULT_VOICE_ID, VOICE_CHAT_REMOVE_ASTERISK_CONTENT, VOICE_CHAT_TTS_MIN_CHARS } = UserSettingKey;
const CHECK_AFTER_MS = 500;

interface SpeechSettingsState {
  /** Of characters that have none of their own. Without it the phone's own speaks. */
  defaultVoice?: TTSVoice;
  skipsAsterisks: boolean;
  /** As typed: stored when the screen is left. */
  minChars: string;
  error?: string;
}

/** How replies are spoken, whoever speaks. */
export class SpeechSettings {
  readonly state = createStore<SpeechSettingsState>(() => ({
    skipsAsterisks: USER_SETTING_DEFAULTS[VOICE_CHAT_REMOVE_ASTERISK_CONTENT],
    minChars: String(USER_SETTING_DEFAULTS[VOICE_CHAT_TTS_MIN_CHARS]),
  }));
  /** What the user has changed, which no stored value replaces. */
  private changes: Partial<SpeechSettingsState> = {};
  private readonly checkSoon = debounce(() => this.check(), CHECK_AFTER_MS);

  async open(): Promise<void> {
    try {
      const stored = await UserSettingsService.getMultipleSettings([
        VOICE_CHAT_TTS_MIN_CHARS,
        VOICE_CHAT_REMOVE_ASTERISK_CONTENT,
        VOICE_CHAT_DEFAULT_VOICE_ID,
      ]);
      this.show({
        minChars: String(stored[VOICE_CHAT_TTS_MIN_CHARS]),
        skipsAsterisks: stored[VOICE_CHAT_REMOVE_ASTERISK_CONTENT],
      });
      this.show({ defaultVoice: await TTSService.parseVoiceId(stored[VOICE_CHAT_DEFAULT_VOICE_ID]) });
    } catch (error) {
      tellError(error);
    }
  }

  private show(stored: Partial<SpeechSettingsState>): void {
    this.state.setState({ ...stored, ...this.changes });
  }

  chooseVoice(defaultVoice: TTSVoice): Promise<boolean> {
    return this.store({ defaultVoice }, VOICE_CHAT_DEFAULT_VOICE_ID, TTSService.getVoiceId(defaultVoice));
  }

  setSkipsAsterisks(skipsAsterisks: boolean): Promise<boolean> {
    return this.store({ skipsAsterisks }, VOICE_CHAT_REMOVE_ASTERISK_CONTENT, skipsAsterisks);
  }

  private store(
    change: Partial<SpeechSettingsState>,
    ...setting: Parameters<typeof UserSettingsService.saveSetting>
  ): Promise<boolean> {
    this.changes = { ...this.changes, ...change };
    return showAndStore(this.state, change, () => UserSettingsService.saveSetting(...setting));
  }

  setMinChars(minChars: string): void {
    this.changes = { ...this.changes, minChars };
    this.state.setState({ minChars });
    this.checkSoon();
  }

  private check(): boolean {
    const number = readWhole(this.state.getState().minChars);
    const error = Number.isNaN(number)
      ? 'Minimum characters for TTS must be a number'
      : number < 0
        ? 'Minimum characters for TTS must be greater than 0'
        : undefined;
    this.state.setState({ error });
    return !error;
  }

  /** For every removal of the screen, before it happens. False: it stays, and the user is told. */
  leave(): boolean {
    if (!this.check()) {
      tellInvalidSettings();
      return false;
    }
    const { minChars } = this.changes;
    if (minChars !== undefined) {
      UserSettingsService.saveSetting(VOICE_CHAT_TTS_MIN_CHARS, readWhole(minChars)).catch(tellError);
    }
    return true;
  }
}
