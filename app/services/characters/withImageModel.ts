import type { Character } from '../../models/characters/Character.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';

/** Adds the user's default image model if the character has none of its own. */
export async function withImageModel(character: Character): Promise<Character> {
  const { imgGenSettings, ...others } = character;
  if (imgGenSettings && !imgGenSettings.isDefault) return character;
  const chosen = await UserSettingsService.getSetting(UserSettingKey.SD_SELECTED_MODEL_ID);
  if (!chosen) return others;
  const { DEFAULT_IMAGE_GEN_FALLBACK_PHRASE, ImageGenService } = await import('../imagegen/ImageGenService.ts');
  const sdModel = (await ImageGenService.getAllSDModels()).find(({ id }) => id === chosen);
  if (!sdModel) return others;
  return {
    ...others,
    imgGenSettings: {
      isDefault: true,
      sdModel,
      allowSendImg: false,
      alwaysIncludeCharDescInImgPrompt: character.type !== 'assistant',
      imgGenFallbackPhrase: DEFAULT_IMAGE_GEN_FALLBACK_PHRASE,
      promptPrefix: '',
    },
  };
}
