import { phone } from '../../../../phone/ports/phone.ts';
import { AVAILABLE_LANGUAGES } from '../../../models/languages.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import type { Hearing, Recogniser } from './Recogniser.ts';

/** The phone says so when a new try won't help. */
const LASTING = 5;

const ASK_FOR_PERMISSION =
  'Please grant "do-not-disturb" permission for Veyra to use native speech-to-text. (This is used to mute other sounds so you are not disturbed when chatting with Veyra.)';

/** Recognisers come and go with screens and languages; a user who said no means it for all of them. */
let hasAsked = false;

/** The phone's own. It hears one utterance, and then has to be started again. */
export async function openPhoneRecogniser(hearing: Hearing, language: string): Promise<Recogniser> {
  const chosen = await UserSettingsService.getSetting(UserSettingKey.VOICE_CHAT_NATIVE_STT_LOCALE);
  const code = language || 'en';
  const locale = chosen?.trim() ? chosen : (AVAILABLE_LANGUAGES[code]?.BCP47 ?? code);

  const { recogniser } = phone;
  const removals = [
    recogniser.on('partialResults', ([text]) => text !== undefined && hearing.onPartial(text)),
    recogniser.on('results', ([text = '']) => hearing.onFinal(text)),
    recogniser.on('error', ({ code, message }) => hearing.onFailure(message, code !== LASTING)),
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

/** Not before the user speaks: some screens only have a microphone among other things. */
async function askForPermission(): Promise<void> {
  if (hasAsked) return;
  hasAsked = true;
  if (await phone.VeyraNativeUtils.checkNotificationPermission()) return;
  const pressed = await phone.alerts.show('Notification Permission Required', ASK_FOR_PERMISSION, [{ text: 'OK' }]);
  if (pressed === 0) await phone.VeyraNativeUtils.requestNotificationPermission();
}
