import type { CharacterCard, CharacterCardData } from '../../models/characters/Character.ts';

type CardTexts = Pick<CharacterCardData, 'name' | 'description' | 'personality' | 'scenario' | 'creator'>;

/** A card in the form in which all are stored: every greeting is an alternate one. */
export function createCharacterCard(
  texts: CardTexts,
  { greetings, tags, source }: { greetings: string[]; tags: string[]; source: string },
): CharacterCard {
  return {
    spec: 'chara_card_v2',
    spec_version: '2.0',
    data: {
      character_version: '1.0',
      creator: texts.creator,
      creator_notes: '',
      description: texts.description,
      extensions: {},
      name: texts.name,
      personality: texts.personality,
      scenario: texts.scenario,
      system_prompt: '',
      tags,
      first_mes: '',
      post_history_instructions: '',
      mes_example: '',
      alternate_greetings: greetings,
      source,
    },
  };
}

/** Reads a card from elsewhere: its second version, or the flat first one. */
export function parseTavernCard(json: string): CharacterCard {
  const card = JSON.parse(json);
  const data: Partial<CharacterCardData> | null = card?.data ?? card;
  if (typeof data !== 'object' || !data) throw new Error('This is not a character card.');
  const alternate = Array.isArray(data.alternate_greetings) ? data.alternate_greetings : [];
  return createCharacterCard(data as CardTexts, {
    greetings: data.first_mes ? [data.first_mes, ...alternate] : alternate,
    tags: Array.isArray(data.tags) ? data.tags : [],
    source: data.source ?? '',
  });
}
