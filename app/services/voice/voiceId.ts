import { type TTSVoice, VEYRA_VOICES } from '../../models/TTSVoices.ts';

const SAME = ['voiceId', 'type', 'modelName', 'name', 'modelDir', 'modelDataDir'] as const;

/** The text by which characters and settings name a voice: its place in the catalogue, or "native-…" and the like. */
export function getVoiceId(voice: TTSVoice): string {
  const index = VEYRA_VOICES.findIndex((known) =>
    SAME.every((field) => (known[field] ?? null) === (voice[field] ?? null)),
  );
  return index < 0 ? `${voice.type}-${voice.modelName}` : String(index);
}
