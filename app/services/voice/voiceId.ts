import { type TTSVoice, VEYRA_VOICES } from '../../models/TTSVoices.ts';

const IDENTIFYING_FIELDS = ['voiceId', 'type', 'modelName', 'name', 'modelDir', 'modelDataDir'] as const;

/** The id of a voice in characters and settings: its index in the list of voices, or a text such as "native-…". */
export function getVoiceId(voice: TTSVoice): string {
  const index = VEYRA_VOICES.findIndex((known) =>
    IDENTIFYING_FIELDS.every((field) => (known[field] ?? null) === (voice[field] ?? null)),
  );
  return index < 0 ? `${voice.type}-${voice.modelName}` : String(index);
}
