import type { CharacterCard, CharacterCardData } from '../../models/characters/Character.ts';

type CardTexts = Pick<CharacterCardData, 'name' | 'description' | 'personality' | 'scenario' | 'creator'>;

/** A card in the form in which all are stored: every greeting is an alternate one. */
export function createCharacterCard(
  texts: CardTexts,
  { greetings, tags, source }: { greetings: string[]; tags: string[]; source?: string },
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

const TEXTS = ['name', 'description', 'personality', 'scenario', 'first_mes'] as const;

/** A card from elsewhere may lack anything, and hold anything. */
type ForeignCardData = { [Field in keyof CharacterCardData]?: unknown };

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');
const textsOf = (value: unknown) =>
  Array.isArray(value) ? value.filter((one): one is string => typeof one === 'string') : [];

/** Reads a card from elsewhere: the flat first version, or one of those after it. */
export function parseTavernCard(json: string): CharacterCard {
  const card = JSON.parse(json);
  const data: ForeignCardData = card?.data ?? card ?? {};
  if (!TEXTS.some((field) => typeof data[field] === 'string')) throw new Error('This is not a character card.');
  const texts = {
    name: textOf(data.name),
    description: textOf(data.description),
    personality: textOf(data.personality),
    scenario: textOf(data.scenario),
    creator: textOf(data.creator),
  };
  const first = textOf(data.first_mes);
  const alternate = textsOf(data.alternate_greetings);
  return createCharacterCard(texts, {
    greetings: first ? [first, ...alternate] : alternate,
    tags: textsOf(data.tags),
    // The third version may name several.
    source: textOf(data.source) || textsOf(data.source).join(', '),
  });
}
