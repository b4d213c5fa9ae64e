import { usersLanguage } from '../../../i18n/translation.ts';
import { TTSType, type TTSVoice, VEYRA_CLOUD_VOICES } from '../../../models/TTSVoices.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { openCloudVoice, openElevenLabsVoice } from './onlineVoices.ts';
import { PhoneVoice } from './PhoneVoice.ts';
import { SherpaVoice } from './SherpaVoice.ts';
import type { Voice } from './Voice.ts';

/** Resolves when the voice is ready. Without a voice it opens the device's default voice for the language. */
export async function openVoice(voice?: TTSVoice, language = usersLanguage()): Promise<Voice> {
  if (!voice) return PhoneVoice.openDefault(language);
  switch (voice.type) {
    case TTSType.NATIVE:
      return PhoneVoice.open(voice.modelName);
    case TTSType.ELEVEN_LABS:
      return openElevenLabsVoice(
        voice.modelName,
        await UserSettingsService.getSetting(UserSettingKey.ELEVENLABS_API_KEY),
      );
    case TTSType.VEYRA_CLOUD:
      return openCloudVoice(voice.modelName);
    default:
      return SherpaVoice.open(voice);
  }
}

/** The voice with the most tags in common with the character. */
export function chooseCloudVoice(tags: readonly string[]): TTSVoice | undefined {
  const score = (voice: TTSVoice) => voice.tags.filter((tag) => tags.includes(tag)).length;
  return [...VEYRA_CLOUD_VOICES].sort((a, b) => score(b) - score(a))[0];
}
