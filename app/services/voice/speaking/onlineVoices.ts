import { phone } from '../../../../phone/ports/phone.ts';
import { ELEVEN_LABS_API_BASE_URL, VEYRA_API_URL } from '../../../config/services.ts';
import { t } from '../../../i18n/translation.ts';
import { keyToSend, withoutKey } from '../../chat/replies/apiKey.ts';
import { base64ToUint8Array } from '../../utils/bytes.ts';
import { SoundFileVoice } from './SoundFileVoice.ts';

const SIGN_IN_FIRST = 'Veyra Cloud requires you to login first. Please login via the Veyra Cloud App in Veyra.';

export function openElevenLabsVoice(voiceId: string, apiKey: string): SoundFileVoice {
  return new SoundFileVoice(async (text, signal) => {
    const { ok, body } = await phone.http.request({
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
    if (!ok)
      throw new Error(
        t('ElevenLabs error: {{answer}}', { answer: withoutKey(new TextDecoder().decode(body), apiKey) }),
      );
    return body;
  });
}

export async function openCloudVoice(name: string): Promise<SoundFileVoice> {
  const credentials = (await phone.signIn.hasValidCredentials()) ? await phone.signIn.getCredentials() : null;
  if (!credentials?.accessToken) throw new Error(SIGN_IN_FIRST);
  return new SoundFileVoice(async (text, signal) => {
    const { ok, body } = await phone.http.request({
      method: 'POST',
      url: `${VEYRA_API_URL}/task/generate-voice`,
      headers: { Authorization: `Bearer ${credentials.accessToken}`, 'Content-Type': 'application/json' },
      body: JSON.stringify({ text, voice_id: name }),
      signal,
    });
    if (!ok) throw new Error(t('Veyra Cloud error: {{answer}}', { answer: String(body) }));
    return base64ToUint8Array((JSON.parse(body) as { audio_base64: string }).audio_base64);
  });
}
