import { phone } from '../../../../phone/ports/phone.ts';
import { AVAILABLE_LANGUAGES } from '../../../models/languages.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { ask, isConfirmed } from '../../utils/alerts.ts';
import type { Recogniser, RecogniserListener } from './Recogniser.ts';

/** Error code for errors that a retry doesn't solve. */
const PERMANENT_ERROR = 5;

const ASK_FOR_PERMISSION =
  'Please grant "do-not-disturb" permission for Veyra to use native speech-to-text. (This is used to mute other sounds so you are not disturbed when chatting with Veyra.)';

const SENT = "What you say is sent to your browser's maker. To keep it on this computer, add the Voice Chat mini-app.";

/** Asks only once in each session, although recognisers are created often. */
let hasAsked = false;

/** The device's own recogniser. It must be started again after each utterance. */
export async function openPhoneRecogniser(listener: RecogniserListener, language: string): Promise<Recogniser> {
  const locale = await localeFor(language);
  const { recogniser } = phone;
  /** Remembered, so that no word is lost between two utterances. */
  let isAllowed = false;
  const removals = [
    recogniser.on('partialResults', ([text]) => text !== undefined && listener.onPartial(text)),
    recogniser.on('results', ([text = '']) => listener.onFinal(text)),
    recogniser.on('error', ({ code, message }) => listener.onFailure(message, code !== PERMANENT_ERROR)),
  ];
  return {
    async isAllowed() {
      isAllowed ||= (await needsNoQuestion(language)) || (await agrees());
      return isAllowed;
    },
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

async function localeFor(language: string): Promise<string> {
  const chosen = await UserSettingsService.getSetting(UserSettingKey.VOICE_CHAT_NATIVE_STT_LOCALE);
  const code = language || 'en';
  return chosen?.trim() ? chosen : (AVAILABLE_LANGUAGES[code]?.BCP47 ?? code);
}

/** The sound stays on this computer, or the user has agreed earlier that it leaves. */
export async function needsNoQuestion(language: string): Promise<boolean> {
  const hasAgreed = await UserSettingsService.getSetting(UserSettingKey.SENDS_SPEECH_TO_BROWSER_MAKER);
  return hasAgreed || phone.recogniser.isLocal(await localeFor(language));
}

async function agrees(): Promise<boolean> {
  if (!(await isConfirmed('Voice Chat', SENT, { text: 'Listen' }))) return false;
  await UserSettingsService.saveSetting(UserSettingKey.SENDS_SPEECH_TO_BROWSER_MAKER, true);
  return true;
}

/** Asks when the user starts to speak, not when the screen opens, because many screens have a microphone button. */
async function askForPermission(): Promise<void> {
  if (hasAsked) return;
  hasAsked = true;
  if (await phone.VeyraNativeUtils.checkNotificationPermission()) return;
  const pressed = await ask('Notification Permission Required', ASK_FOR_PERMISSION);
  if (pressed === 0) await phone.VeyraNativeUtils.requestNotificationPermission();
}
