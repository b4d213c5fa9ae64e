import type { Character } from '../../models/characters/Character.ts';
import type { EngineType } from '../../models/User.ts';
import { findDefaultModel } from '../imagegen/findDefaultModel.ts';

/** Adds the user's default image model if the character has none of its own. `engine`: what answers in the chat. */
export async function withImageModel(character: Character, engine?: EngineType): Promise<Character> {
  const { imgGenSettings, ...others } = character;
  if (imgGenSettings && !imgGenSettings.sdModel.defaultFor) return character;
  const sdModel = await findDefaultModel(engine);
  if (!sdModel) return others;
  const { DEFAULT_IMAGE_GEN_FALLBACK_PHRASE } = await import('../imagegen/ImageGenService.ts');
  return {
    ...others,
    imgGenSettings: {
      sdModel,
      allowSendImg: false,
      alwaysIncludeCharDescInImgPrompt: character.type !== 'assistant',
      imgGenFallbackPhrase: DEFAULT_IMAGE_GEN_FALLBACK_PHRASE,
      promptPrefix: '',
    },
  };
}
