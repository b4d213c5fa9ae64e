import { TTSType, type TTSVoice } from '../../models/TTSVoices.ts';

/** A voice of the device or of an online service. */
interface ExternalVoice {
  id: string;
  name: string;
  language: string;
  isOnline?: boolean;
}

export const mapNativeVoiceToTTSVoice = (voice: ExternalVoice): TTSVoice => asTTSVoice(voice, TTSType.NATIVE);
export const mapElevenLabsVoiceToTTSVoice = (voice: ExternalVoice): TTSVoice => asTTSVoice(voice, TTSType.ELEVEN_LABS);

function asTTSVoice({ id, name, language, isOnline }: ExternalVoice, type: TTSType): TTSVoice {
  return { type, voiceId: 0, name, modelName: id, tags: [language], ...(isOnline && { isOnline }) };
}
