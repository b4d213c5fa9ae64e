import type { CharacterCard, CharacterCardData } from '../../models/characters/Character.ts';
import { areObjectsEqual, isRecord } from '../utils/values.ts';

type CardTexts = Pick<CharacterCardData, 'name' | 'description' | 'personality' | 'scenario' | 'creator'>;

/** A card in the form in which all are stored: every greeting is an alternate one. */
export function createCharacterCard(
  texts: CardTexts,
  { greetings, tags, source, unused }: Pick<CharacterCardData, 'tags' | 'source' | 'unused'> & { greetings: string[] },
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
      unused,
    },
  };
}

const TEXTS = ['name', 'description', 'personality', 'scenario', 'first_mes'] as const;

/** A card from elsewhere may lack anything, and hold anything. */
type ForeignCardData = { [Field in keyof CharacterCardData]?: unknown };

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');
const textsOf = (value: unknown) =>
  Array.isArray(value) ? value.filter((one): one is string => typeof one === 'string') : [];

/** The fields that the app fills, or has once filled with the same for all. */
const OWN = [
  'name',
  'description',
  'personality',
  'scenario',
  'creator',
  'first_mes',
  'alternate_greetings',
  'tags',
  'source',
];

/** What else the card says, and what was kept of it before. Blanks say nothing. */
function readUnused({ unused, ...data }: ForeignCardData): Record<string, unknown> | undefined {
  const isBlank = (value: unknown) => ['', null, '1.0'].includes(value as string) || areObjectsEqual(value, {});
  const others = Object.entries(data).filter(([key, value]) => !OWN.includes(key) && !isBlank(value));
  const all = { ...(isRecord(unused) ? unused : {}), ...Object.fromEntries(others) };
  return Object.keys(all).length ? all : undefined;
}

/** The card as other programs know it. */
export function toForeignCard({ data: { unused, ...data }, ...card }: CharacterCard): CharacterCard {
  return { ...card, data: { ...data, ...unused } };
}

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
    unused: readUnused(data),
  });
}
