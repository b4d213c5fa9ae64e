import type { CharacterCard, CharacterCardData } from '../../models/characters/Character.ts';
import { areObjectsEqual, isRecord } from '../utils/values.ts';

type CardTexts = Pick<CharacterCardData, 'name' | 'description' | 'personality' | 'scenario' | 'creator'>;

/** A card in the format in which cards are stored: all greetings are in `alternate_greetings`. */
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
      name: texts.name.trim(),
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

/** Fields of an imported card may be missing or have any type. */
type ForeignCardData = { [Field in keyof CharacterCardData]?: unknown };

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');
const textsOf = (value: unknown) =>
  Array.isArray(value) ? value.filter((one): one is string => typeof one === 'string') : [];

/** Fields that the app uses itself. */
const APP_FIELDS = [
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

/** The other fields of a card, unless they are empty, and those that were kept earlier. */
function readUnused({ unused, ...data }: ForeignCardData): Record<string, unknown> | undefined {
  const isEmpty = (value: unknown) => ['', null, '1.0'].includes(value as string) || areObjectsEqual(value, {});
  const others = Object.entries(data).filter(([key, value]) => !APP_FIELDS.includes(key) && !isEmpty(value));
  const all = { ...(isRecord(unused) ? unused : {}), ...Object.fromEntries(others) };
  return Object.keys(all).length ? all : undefined;
}

/** The card for other programs, which greet with `first_mes`, and with the fields that the app has kept for them. */
export function toForeignCard({ data: { unused, ...data }, ...card }: CharacterCard): CharacterCard {
  const [first_mes = '', ...alternate_greetings] = data.alternate_greetings.filter((text) => text.trim());
  return { ...card, data: { ...data, first_mes, alternate_greetings, ...unused } };
}

const COMMENT = /\{\{\/\/(?:[^{}]|\{\{[^{}]*\}\}|[{}](?![{}]))*\}\}/;
const COMMENTS = new RegExp(`(?<=^|\\n)${COMMENT.source}\\n|${COMMENT.source}`, 'g');

/** Notes such as "{{// a comment}}" are only for who writes the card. */
export const withoutComments = (text: string) => (text.includes('{{//') ? text.replace(COMMENTS, '') : text);

/** Reads an imported card. Version 1 has its fields at the top level, later versions in `data`. */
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
    // In version 3 this is a list.
    source: textOf(data.source) || textsOf(data.source).join(', '),
    unused: readUnused(data),
  });
}
