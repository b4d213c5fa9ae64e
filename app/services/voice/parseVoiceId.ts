import { phone } from '../../../phone/ports/phone.ts';
import { ELEVEN_LABS_API_BASE_URL } from '../../config/services.ts';
import type { MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import { TTSType, type TTSVoice, VEYRA_VOICES } from '../../models/TTSVoices.ts';
import { keyToSend } from '../chat/replies/apiKey.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { tell } from '../utils/alerts.ts';
import { mapNativeVoiceToTTSVoice } from './mapVoices.ts';

const NATIVE = `${TTSType.NATIVE}-`;
const ELEVEN_LABS = `${TTSType.ELEVEN_LABS}-`;

/** The mini-app that a voice needs. */
const MINI_APPS: Partial<Record<TTSType, MiniAppName>> = {
  [TTSType.VITS_VCTK]: 'VITSTextToSpeechScreen',
  [TTSType.PIPER_ENGB_MEDIUM]: 'PiperMediumEnGbTextToSpeechScreen',
  [TTSType.PIPER_ENUS_MEDIUM]: 'PiperMediumEnUsTextToSpeechScreen',
  [TTSType.PIPER_HIGH]: 'PiperHighTextToSpeechScreen',
  [TTSType.KOKORO]: 'KokoroTextToSpeechScreen',
  [TTSType.ELEVEN_LABS]: 'ElevenLabsTextToSpeechScreen',
};

/**
 * Finds the voice for an id of `getVoiceId`. Without its mini-app the device's default voice is used, and also if it is
 * missing, of which the user is told.
 */
export async function parseVoiceId(voiceId?: string | number | null): Promise<TTSVoice | undefined> {
  const id = String(voiceId ?? '');
  if (!id) return undefined;
  if (id.startsWith(NATIVE)) return findNativeVoice(id);
  if (id.startsWith(ELEVEN_LABS)) {
    const isInstalled = await hasMiniApp(TTSType.ELEVEN_LABS);
    return isInstalled ? describeElevenLabsVoice(id.slice(ELEVEN_LABS.length)) : undefined;
  }
  const index = Number.parseInt(id, 10);
  const voice = VEYRA_VOICES[index];
  if (!voice) {
    const instead = Number.isNaN(index) ? 'Using default Android/iOS voice.' : 'Using Android/iOS voice.';
    tell('Warning', 'Voice {{id}} is not valid. {{instead}}', { id, instead });
    return undefined;
  }
  return (await hasMiniApp(voice.type)) ? voice : undefined;
}

async function hasMiniApp(type: TTSType): Promise<boolean> {
  const app = MINI_APPS[type];
  return !app || (await UserSettingsService.getEnabledApps()).includes(app);
}

async function findNativeVoice(id: string): Promise<TTSVoice | undefined> {
  const voices = await phone.speech.voices();
  const voice = voices.find((voice) => voice.id === id.slice(NATIVE.length));
  if (voice) return mapNativeVoiceToTTSVoice(voice);
  tell('Warning', 'Voice {{id}} is not found any more. Using Android/iOS voice.', { id });
  return undefined;
}

/** If the name can't be loaded, the id is shown instead. */
async function describeElevenLabsVoice(id: string): Promise<TTSVoice> {
  const voice = { type: TTSType.ELEVEN_LABS, voiceId: 0, modelName: id };
  const key = await UserSettingsService.getSetting(UserSettingKey.ELEVENLABS_API_KEY);
  try {
    const { ok, body } = await phone.http.request({
      url: `${ELEVEN_LABS_API_BASE_URL}/v1/voices/${encodeURIComponent(id)}`,
      headers: { 'xi-api-key': keyToSend(key), 'Content-Type': 'application/json' },
    });
    if (ok) return { ...voice, name: `ElevenLabs - ${(JSON.parse(body) as { name: string }).name}`, tags: [] };
  } catch (error) {
    console.warn('The name of a voice was not found:', error);
  }
  return { ...voice, name: id, tags: ['en-US'] };
}
