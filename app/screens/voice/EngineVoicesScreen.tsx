/*
 * Serves several routes with one component. The route name picks an entry of ENGINES, whose type
 * filters the voice list and whose other fields fill the frame around it. A further engine needs
 * an entry whose key is exactly its route name.
 */
import { SelectVitsVoices } from '../../components/voice/SelectVitsVoices.tsx';
import { TTSType } from '../../models/TTSVoices.ts';
import { VoiceScreen } from './VoiceScreen.tsx';

/**
 * Shared by the Piper and Kokoro entries; the VITS entry has a picture of its own.
 */
const VOICE_CHAT = 'apps/voicechat/thumbnail.jpg';

/** The mini-apps with voices that run on the device. */
const ENGINES = {
  VITSTextToSpeechScreen: {
    title: 'VITS Text-to-Speech',
    text: 'Choose a voice for each character!',
    type: TTSType.VITS_VCTK,
    picture: 'apps/vits/thumbnail.jpg',
  },
  PiperMediumEnUsTextToSpeechScreen: {
    title: 'Piper Text-to-Speech',
    text: 'English US - Medium Quality',
    type: TTSType.PIPER_ENUS_MEDIUM,
    picture: VOICE_CHAT,
  },
  PiperMediumEnGbTextToSpeechScreen: {
    title: 'Piper Text-to-Speech',
    text: 'English GB - Medium Quality',
    type: TTSType.PIPER_ENGB_MEDIUM,
    picture: VOICE_CHAT,
  },
  PiperHighTextToSpeechScreen: {
    title: 'Piper Text-to-Speech',
    text: 'English - High Quality',
    type: TTSType.PIPER_HIGH,
    picture: VOICE_CHAT,
  },
  KokoroTextToSpeechScreen: {
    title: 'Kokoro Text-to-Speech',
    text: 'Kokoro TTS - lightweight high quality voices',
    type: TTSType.KOKORO,
    picture: VOICE_CHAT,
  },
};

interface Props {
  navigation: { goBack(): void };
  /**
   * Restricts the name to the keys of ENGINES, so the lookup below finds an entry for every name
   * the type allows.
   */
  route: { name: keyof typeof ENGINES };
}

/** Lists the voices of one engine, with previews. */
export default function EngineVoicesScreen({ navigation, route }: Props) {
  // Splits off type so that the spread passes only title, text and picture to the frame. For
  // KokoroTextToSpeechScreen, type is TTSType.KOKORO and frame holds the other three fields.
  const { type, ...frame } = ENGINES[route.name];
  return (
    <VoiceScreen {...frame} onBack={navigation.goBack}>
      <SelectVitsVoices filter={type} />
    </VoiceScreen>
  );
}
