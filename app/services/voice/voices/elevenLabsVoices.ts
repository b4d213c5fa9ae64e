/*
 * Fetches the voices of the user's ElevenLabs account and converts them to the app's own voice
 * type. A missing key, a refused request and an unreadable answer all become an `error` text,
 * which the picker shows in the section instead of voices.
 */
import { phone } from '../../../../phone/ports/phone.ts';
import { ELEVEN_LABS_API_BASE_URL } from '../../../config/services.ts';
import { t } from '../../../i18n/translation.ts';
import { TTSType, type TTSVoice } from '../../../models/TTSVoices.ts';
import { keyToSend, withoutKey } from '../../chat/replies/apiKey.ts';
import { errorMessageIn } from '../../chat/replies/cloudRequest.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { translateError } from '../../utils/alerts.ts';

interface ListedVoice {
  voice_id: string;
  name: string;
  /** Any labels that its creator has added. */
  labels?: Record<string, unknown> | null;
}

/**
 * Each result of `loadElevenLabsVoices` has just one of the two fields.
 */
export interface LoadedVoices {
  data?: readonly TTSVoice[];
  /** Error message for the user. */
  error?: string;
}

/** The voices of the user's ElevenLabs account. */
export async function loadElevenLabsVoices(): Promise<LoadedVoices> {
  const key = await UserSettingsService.getSetting(UserSettingKey.ELEVENLABS_API_KEY);
  if (!key) return { error: t('ElevenLabs API Key is not set.') };
  try {
    const { ok, status, body } = await phone.http.request({
      url: `${ELEVEN_LABS_API_BASE_URL}/v1/voices`,
      headers: { 'xi-api-key': keyToSend(key), 'Content-Type': 'application/json' },
    });
    if (!ok) {
      // The server may repeat the key in its message, so it is taken out before the user sees the
      // text. If the answer holds no message, the status is shown, such as "401".
      const answer = withoutKey(errorMessageIn(body) || String(status), key);
      return { error: `${t('Failed to load ElevenLabs voices:')} ${answer}` };
    }
    // An answer without a list of voices throws here and is reported by the `catch` below.
    return { data: (JSON.parse(body) as { voices: ListedVoice[] }).voices.map(describe) };
  } catch (error) {
    console.error('Error fetching ElevenLabs voices:', error);
    return { error: translateError(error) || t('An unknown error occurred.') };
  }
}

/**
 * `voiceId` is 0 for all of these voices, so only `modelName` tells two with the same name apart.
 * The labels `{ accent: 'american', use: null, mood: '' }` give the tags `['american']`.
 */
const describe = ({ voice_id, name, labels }: ListedVoice): TTSVoice => ({
  type: TTSType.ELEVEN_LABS,
  voiceId: 0,
  name,
  modelName: voice_id,
  tags: Object.values(labels ?? {}).filter((label): label is string => typeof label === 'string' && label !== ''),
});
