import { TTSType, type TTSVoice, VEYRA_CLOUD_VOICES } from '../../../models/TTSVoices.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { openCloudVoice, openElevenLabsVoice } from './onlineVoices.ts';
import { PhoneVoice } from './PhoneVoice.ts';
import { SherpaVoice } from './SherpaVoice.ts';
import type { Voice } from './Voice.ts';

/** Done when it can speak. Without a voice the phone's own speaks. */
export async function openVoice(voice?: TTSVoice): Promise<Voice> {
  if (!voice) return PhoneVoice.open();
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

/** The one that has most in common with the character; the first of several. */
export function chooseCloudVoice(tags: readonly string[]): TTSVoice | undefined {
  const score = (voice: TTSVoice) => voice.tags.filter((tag) => tags.includes(tag)).length;
  return [...VEYRA_CLOUD_VOICES].sort((a, b) => score(b) - score(a))[0];
}
