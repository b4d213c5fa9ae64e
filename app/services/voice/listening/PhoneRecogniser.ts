import { phone } from '../../../../phone/ports/phone.ts';
import { AVAILABLE_LANGUAGES } from '../../../models/languages.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { ask } from '../../utils/alerts.ts';
import type { Recogniser, RecogniserListener } from './Recogniser.ts';

/** Error code for errors that a retry doesn't solve. */
const PERMANENT_ERROR = 5;

const ASK_FOR_PERMISSION =
  'Please grant "do-not-disturb" permission for Veyra to use native speech-to-text. (This is used to mute other sounds so you are not disturbed when chatting with Veyra.)';

/** Asks only once in each session, although recognisers are created often. */
let hasAsked = false;

/** The device's own recogniser. It must be started again after each utterance. */
export async function openPhoneRecogniser(listener: RecogniserListener, language: string): Promise<Recogniser> {
  const chosen = await UserSettingsService.getSetting(UserSettingKey.VOICE_CHAT_NATIVE_STT_LOCALE);
  const code = language || 'en';
  const locale = chosen?.trim() ? chosen : (AVAILABLE_LANGUAGES[code]?.BCP47 ?? code);

  const { recogniser } = phone;
  const removals = [
    recogniser.on('partialResults', ([text]) => text !== undefined && listener.onPartial(text)),
    recogniser.on('results', ([text = '']) => listener.onFinal(text)),
    recogniser.on('error', ({ code, message }) => listener.onFailure(message, code !== PERMANENT_ERROR)),
  ];
  return {
    start() {
      askForPermission().catch(console.warn);
      return recogniser.start(locale);
    },
    stop: () => recogniser.stop(),
    async readFile() {
      throw new Error('Native speech-to-text does not support audio file recognition');
    },
    async dispose() {
      for (const remove of removals) remove();
      await recogniser.destroy();
    },
  };
}

/** Asks when the user starts to speak, not when the screen opens, because many screens have a microphone button. */
async function askForPermission(): Promise<void> {
  if (hasAsked) return;
  hasAsked = true;
  if (await phone.VeyraNativeUtils.checkNotificationPermission()) return;
  const pressed = await ask('Notification Permission Required', ASK_FOR_PERMISSION);
  if (pressed === 0) await phone.VeyraNativeUtils.requestNotificationPermission();
}
