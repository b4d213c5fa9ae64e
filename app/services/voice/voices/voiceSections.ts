import { phone } from '../../../../phone/ports/phone.ts';
import { VEYRA_API_URL } from '../../../config/services.ts';
import type { MiniAppName } from '../../../models/apps/MiniAppDefinition.ts';
import { TTSType, type TTSVoice, VEYRA_VOICES } from '../../../models/TTSVoices.ts';
import { TTSService } from '../TTSService.ts';
import { type LoadedVoices, loadElevenLabsVoices } from './elevenLabsVoices.ts';

/** A group of voices in the picker. */
export interface SectionDefinition {
  type: TTSType;
  /** The mini-app that these voices need. */
  enabledApp?: MiniAppName;
  title: string;
  subTitle?: string;
  /** Loads the voices. Without it, they come from `VEYRA_VOICES`. */
  load?: () => Promise<LoadedVoices>;
}

const CLOUD: SectionDefinition = {
  type: TTSType.VEYRA_CLOUD,
  title: 'Veyra Cloud Voices',
  subTitle: '(Voices from Veyra Cloud)',
};

export const SECTIONS: readonly SectionDefinition[] = [
  {
    type: TTSType.NATIVE,
    title: 'Native',
    subTitle: '(Voices from Google/iOS)',
    load: async () => ({ data: await loadNativeVoices() }),
  },
  ...(VEYRA_API_URL ? [CLOUD] : []),
  { type: TTSType.VITS_VCTK, enabledApp: 'VITSTextToSpeechScreen', title: 'VCTK Voices' },
  {
    type: TTSType.PIPER_ENUS_MEDIUM,
    enabledApp: 'PiperMediumEnUsTextToSpeechScreen',
    title: 'Piper Voices',
    subTitle: '(English US - Medium Quality)',
  },
  {
    type: TTSType.PIPER_ENGB_MEDIUM,
    enabledApp: 'PiperMediumEnGbTextToSpeechScreen',
    title: 'Piper Voices',
    subTitle: '(English GB - Medium Quality)',
  },
  {
    type: TTSType.PIPER_HIGH,
    enabledApp: 'PiperHighTextToSpeechScreen',
    title: 'Piper Voices',
    subTitle: '(High Quality)',
  },
  { type: TTSType.KOKORO, enabledApp: 'KokoroTextToSpeechScreen', title: 'Kokoro Voices' },
  {
    type: TTSType.ELEVEN_LABS,
    enabledApp: 'ElevenLabsTextToSpeechScreen',
    title: 'ElevenLabs',
    load: loadElevenLabsVoices,
  },
];

export const catalogueVoices = (type: TTSType): readonly TTSVoice[] =>
  VEYRA_VOICES.filter((voice) => voice.type === type);

async function loadNativeVoices(): Promise<TTSVoice[]> {
  try {
    const voices = (await phone.speech.voices()).map(TTSService.mapNativeVoiceToTTSVoice);
    return voices.sort((a, b) => a.name.localeCompare(b.name));
  } catch (error) {
    console.error('Failed to load native voices:', error);
    return [];
  }
}
