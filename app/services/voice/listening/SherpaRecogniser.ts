import { phone } from '../../../../phone/ports/phone.ts';
import { VOICE_CHAT_APP_DIR } from '../../../config/folders.ts';
import { t, usersLanguage } from '../../../i18n/translation.ts';
import { WHISPER_LANGUAGES } from '../../../models/whisperLanguages.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import type { Recogniser, RecogniserListener } from './Recogniser.ts';

/** Exists only in the current version of the voice chat's data. */
const NEWEST_FILE = `${VOICE_CHAT_APP_DIR}/kroko-en/en_decoder.onnx`;

/** Recognises speech on this device, with the models of the voice chat. */
export async function openSherpaRecogniser(listener: RecogniserListener): Promise<Recogniser> {
  await prepare();
  const { Sherpa } = phone;
  const onFailure = (tell: (message: string) => void) =>
    Sherpa.on('SHERPA_ERROR', (message, { side }) => side === 'recognition' && tell(message));
  const removals = [
    Sherpa.on('RECOGNISED_PARTIAL_SPEECH', listener.onPartial),
    Sherpa.on('RECOGNISED_SPEECH', listener.onFinal),
    onFailure(listener.onFailure),
  ];
  return {
    isAllowed: async () => true,
    start: () => Sherpa.startRecognisingVoice(),
    stop: () => Sherpa.stopRecognisingVoice(),
    async readFile(path, onBegin) {
      const ended = new Promise<void>((resolve, reject) => {
        removals.push(
          Sherpa.on('FILE_PROCESSING_COMPLETE', () => resolve()),
          onFailure((message) => reject(new Error(message))),
        );
      });
      await Promise.all([Sherpa.startRecognisingAudioFile(path).then(onBegin), ended]);
    },
    async dispose() {
      for (const remove of removals) remove();
      await Sherpa.disposeStt();
    },
  };
}

/** The chosen one. It begins with the user's, if the models know that. */
export function whisperLanguage(chosen: string | null): string {
  const language = usersLanguage();
  return chosen ?? (Object.hasOwn(WHISPER_LANGUAGES, language) ? language : 'en');
}

async function prepare(): Promise<void> {
  if (!(await phone.files.exists(NEWEST_FILE))) {
    throw new Error(
      'The Voice Chat mini-app has been updated! Please reinstall Voice Chat mini-app in Veyra to get the latest features.',
    );
  }
  const settings = await UserSettingsService.getMultipleSettings([
    UserSettingKey.VOICE_CHAT_USE_ACCELERATOR,
    UserSettingKey.VOICE_CHAT_WHISPER_LANG,
    UserSettingKey.VOICE_CHAT_MIN_SILENCE,
    UserSettingKey.VOICE_CHAT_MAX_LENGTH_IN_SECONDS,
    UserSettingKey.VOICE_CHAT_ENABLE_SECOND_PASS,
  ]);
  const language = whisperLanguage(settings[UserSettingKey.VOICE_CHAT_WHISPER_LANG]);
  if (!Object.hasOwn(WHISPER_LANGUAGES, language)) {
    throw new Error(t('Whisper speech-to-text does not support the language code {{language}}', { language }));
  }
  const model = await UserSettingsService.getVoiceChatSTTModel();
  if (!(await phone.files.exists(`${VOICE_CHAT_APP_DIR}/${model.id}`))) {
    throw new Error(
      t('STT model files not found for {{model}}. Please download the STT model in the Voice Chat mini-app.', {
        model: model.id,
      }),
    );
  }
  await phone.Sherpa.initStt(
    settings[UserSettingKey.VOICE_CHAT_ENABLE_SECOND_PASS],
    VOICE_CHAT_APP_DIR,
    `${model.id}/${model.encoderFilename}`,
    `${model.id}/${model.decoderFilename}`,
    `${model.id}/${model.tokensFilename}`,
    model.joinersFilename ? `${model.id}/${model.joinersFilename}` : '',
    settings[UserSettingKey.VOICE_CHAT_USE_ACCELERATOR] ? 'nnapi' : 'cpu',
    language,
    settings[UserSettingKey.VOICE_CHAT_MIN_SILENCE],
    settings[UserSettingKey.VOICE_CHAT_MAX_LENGTH_IN_SECONDS],
  );
}
