/*
 * Turns a database row into the character object that the app works with. The card is parsed and
 * stripped of comments, picture paths become file addresses or defaults, and the image model is
 * looked up in the given list. Lists of ids are split at commas; for documents, parts that aren't
 * numbers are dropped, so `4,x,7` becomes `[4, 7]`.
 */
import { DOCUMENTS } from '../../config/folders.ts';
import type { Character, CharacterCard, CharacterImgGenSettings } from '../../models/characters/Character.ts';
import type { SDModel } from '../../models/SDModels.ts';
import type { UserCharacterV2 } from '../database/DBCharacterService.ts';
import { parseTavernCard, withoutComments } from './characterCards.ts';

const DEFAULT_IMAGE = 'default_character_img.jpg';
const DEFAULT_BACKGROUND = 'default_character_bg.jpg';

/**
 * Stored paths are relative to the documents folder. An empty path counts as none.
 */
const pictureOr = (path: string | null, fallback: string) => (path ? `file://${DOCUMENTS}/${path}` : fallback);

function readCard(row: UserCharacterV2): CharacterCard {
  const json = row.tavernCharacterCard ?? '';
  const stored = JSON.parse(json) as CharacterCard;
  // Without `data`, the fields are at the top level. The parser then moves them into `data` and
  // puts `first_mes` in front of the alternate greetings.
  const card = stored.data ? stored : parseTavernCard(json);
  const { name, description, personality, scenario, first_mes, alternate_greetings, unused } = card.data;
  if (!description) console.warn(`Character ${row.id} has no description.`);
  /** The texts with comments, which may tell how old the character is. */
  const commented: string[] = [];
  // Also records the whole text if something was removed: `A{{// old}}B` returns `AB`, and the
  // original goes into `commented`. A missing text becomes an empty one.
  const withoutThem = (text: string | undefined) => {
    const whole = text || '';
    const left = withoutComments(whole);
    if (left !== whole) commented.push(whole);
    return left;
  };
  const data = {
    ...card.data,
    name: (name || '').trim(),
    description: withoutThem(description),
    personality: withoutThem(personality),
    scenario: withoutThem(scenario),
    first_mes: withoutThem(first_mes),
    alternate_greetings: alternate_greetings?.map(withoutThem),
  };
  // Building `data` fills `commented`, so this must come afterwards. Without comments, `unused`
  // stays as it was.
  return {
    ...card,
    data: { ...data, unused: commented.length ? { ...unused, commented: commented.join('\n') } : unused },
  };
}

function readImgGenSettings(row: UserCharacterV2, models: SDModel[]): CharacterImgGenSettings | undefined {
  // An id that isn't in the list has the same result as no id: the character gets no image
  // settings.
  const sdModel = row.sdModelId ? models.find(({ id }) => id === row.sdModelId) : undefined;
  if (!sdModel) return undefined;
  return {
    sdModel,
    allowSendImg: row.allowSendImg,
    alwaysIncludeCharDescInImgPrompt: row.alwaysIncludeCharDescInImgPrompt,
    imgGenFallbackPhrase: row.imgGenFallbackPhrase ?? '',
    promptPrefix: row.imgPromptPrefix ?? '',
  };
}

/** A user's character from its stored row. Throws an error if its card isn't valid JSON. */
export function buildCharacter(row: UserCharacterV2, models: SDModel[]): Character {
  const background = row.chatBackgroundImage;
  return {
    id: `custom-${row.id}`,
    type: 'user',
    charCard: readCard(row),
    imageName: pictureOr(row.image, DEFAULT_IMAGE),
    backgroundImageName: pictureOr(row.backgroundImage, DEFAULT_BACKGROUND),
    chatBackgroundImage: background?.startsWith('rive') ? background : pictureOr(background, DEFAULT_BACKGROUND),
    chatBackgroundAnimatedImage: row.chatAnimatedBackgroundImage,
    imgGenSettings: readImgGenSettings(row, models),
    userCharacterId: row.id,
    voiceId: row.voiceId,
    agentIds: row.agentIds ? row.agentIds.split(',') : null,
    referenceDocIds: (row.referenceDocIds ?? '')
      .split(',')
      .map((id) => Number.parseInt(id, 10))
      .filter(Number.isInteger),
  };
}
