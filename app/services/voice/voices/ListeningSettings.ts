import { choiceField, SettingsForm, textField } from '../../settings/SettingsForm.ts';
import { asTyped, type Reading } from '../../settings/typedValues.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { readWhole } from '../../utils/numbers.ts';
import { whisperLanguage } from '../listening/SherpaRecogniser.ts';

function readTimeout(text: string): Reading<number> {
  const value = readWhole(text);
  return value >= 0 ? { value } : { error: 'Please enter a valid number greater than 0.' };
}

const FIELDS = {
  useNative: choiceField(UserSettingKey.VOICE_CHAT_USE_NATIVE),
  enableSecondPass: choiceField(UserSettingKey.VOICE_CHAT_ENABLE_SECOND_PASS),
  /** Language for the device's own recogniser. Empty for the language of the app. */
  locale: textField(UserSettingKey.VOICE_CHAT_NATIVE_STT_LOCALE, asTyped),
  whisperLanguage: { ...choiceField(UserSettingKey.VOICE_CHAT_WHISPER_LANG), show: whisperLanguage },
  /** In seconds. */
  idleTimeout: textField(UserSettingKey.VOICE_CHAT_IDLE_TIMEOUT, readTimeout),
  idlePrompt: textField(UserSettingKey.VOICE_CHAT_IDLE_PROMPT, asTyped),
};

/** Settings for speech recognition. They apply when a recogniser is opened. */
export class ListeningSettings extends SettingsForm<typeof FIELDS> {
  constructor() {
    super(FIELDS);
  }
}
