import { phone } from '../../../../phone/ports/phone.ts';
import { ELEVEN_LABS_API_BASE_URL } from '../../../config/services.ts';
import { t } from '../../../i18n/translation.ts';
import { keyToSend, withoutKey } from '../../chat/replies/apiKey.ts';
import { errorMessageIn } from '../../chat/replies/cloudRequest.ts';
import { askCloud } from '../../cloud/askCloud.ts';
import { requireAccount } from '../../cloud/withAccount.ts';
import { base64ToUint8Array } from '../../utils/bytes.ts';
import { SoundFileVoice } from './SoundFileVoice.ts';

export function openElevenLabsVoice(voiceId: string, apiKey: string): SoundFileVoice {
  return new SoundFileVoice(async (text, signal) => {
    const { ok, status, body } = await phone.http.request({
      method: 'POST',
      url: `${ELEVEN_LABS_API_BASE_URL}/v1/text-to-speech/${encodeURIComponent(voiceId)}`,
      headers: { 'xi-api-key': keyToSend(apiKey), Accept: 'audio/mpeg', 'Content-Type': 'application/json' },
      body: JSON.stringify({
        text,
        model_id: 'eleven_turbo_v2',
        voice_settings: { stability: 0.86, similarity_boost: 0.75, use_speaker_boost: true },
      }),
      as: 'bytes',
      signal,
    });
    if (!ok) {
      const answer = errorMessageIn(new TextDecoder().decode(body)) || String(status);
      throw new Error(t('ElevenLabs error: {{answer}}', { answer: withoutKey(answer, apiKey) }));
    }
    return body;
  });
}

export async function openCloudVoice(name: string): Promise<SoundFileVoice> {
  await requireAccount();
  return new SoundFileVoice(async (text, signal) => {
    const { audio_base64 } = await askCloud<{ audio_base64: string }>({
      path: '/task/generate-voice',
      body: { text, voice_id: name },
      signal,
      describeRefusal: (answer) => t('Veyra Cloud error: {{answer}}', { answer }),
    });
    return base64ToUint8Array(audio_base64);
  });
}
