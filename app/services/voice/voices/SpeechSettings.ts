/*
 * Loads and saves the settings that apply to speaking with any voice. The number of characters and
 * the asterisk option are fields of the form, which reads, checks and saves them. The default
 * voice has a store of its own beside the form, and is written as soon as it is chosen.
 */
import { createStore } from 'zustand/vanilla';
import type { TTSVoice } from '../../../models/TTSVoices.ts';
import { choiceField, SettingsForm, textField } from '../../settings/SettingsForm.ts';
import { showAndStore } from '../../settings/showAndStore.ts';
import { namedNumber } from '../../settings/typedValues.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { tellError } from '../../utils/alerts.ts';
import { readWhole } from '../../utils/numbers.ts';
import { TTSService } from '../TTSService.ts';

const { VOICE_CHAT_DEFAULT_VOICE_ID, VOICE_CHAT_REMOVE_ASTERISK_CONTENT, VOICE_CHAT_TTS_MIN_CHARS } = UserSettingKey;

/**
 * Zero is the lowest number accepted for `minChars`.
 */
const FIELDS = {
  minChars: textField(VOICE_CHAT_TTS_MIN_CHARS, namedNumber('Minimum characters for TTS', readWhole, 0)),
  skipsAsterisks: choiceField(VOICE_CHAT_REMOVE_ASTERISK_CONTENT),
};

/** Settings for speaking, for all voices. */
export class SpeechSettings extends SettingsForm<typeof FIELDS> {
  /** The voice for characters without their own. Without it the device's default voice is used. */
  readonly voice = createStore<{ defaultVoice?: TTSVoice }>(() => ({}));

  constructor() {
    super(FIELDS);
  }

  override async load(): Promise<void> {
    // The fields are loaded first and outside the `try`, which covers only the default voice.
    await super.load();
    try {
      const voiceId = await UserSettingsService.getSetting(VOICE_CHAT_DEFAULT_VOICE_ID);
      // The setting holds only an id, while the store holds the whole voice. `chooseVoice`
      // converts in the other direction.
      const defaultVoice = await TTSService.parseVoiceId(voiceId);
      // The user may have chosen another voice meanwhile.
      this.voice.setState((now) => ({ defaultVoice: now.defaultVoice ?? defaultVoice }));
    } catch (error) {
      tellError(error);
    }
  }

  /**
   * The id is worked out before the store is touched, so an error there leaves the shown voice
   * unchanged.
   */
  async chooseVoice(defaultVoice: TTSVoice): Promise<void> {
    const voiceId = TTSService.getVoiceId(defaultVoice);
    await showAndStore(this.voice, { defaultVoice }, () =>
      UserSettingsService.saveSetting(VOICE_CHAT_DEFAULT_VOICE_ID, voiceId),
    );
  }
}
