import { TTSType, type TTSVoice } from '../../models/TTSVoices.ts';

/** A voice that the phone or a service names. */
interface OutsideVoice {
  id: string;
  name: string;
  language: string;
  isOnline?: boolean;
}

export const mapNativeVoiceToTTSVoice = (voice: OutsideVoice): TTSVoice => asTTSVoice(voice, TTSType.NATIVE);
export const mapElevenLabsVoiceToTTSVoice = (voice: OutsideVoice): TTSVoice => asTTSVoice(voice, TTSType.ELEVEN_LABS);

function asTTSVoice({ id, name, language, isOnline }: OutsideVoice, type: TTSType): TTSVoice {
  return { type, voiceId: 0, name, modelName: id, tags: [language], ...(isOnline && { isOnline }) };
}
