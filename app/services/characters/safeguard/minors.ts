import { t } from '../../../i18n/translation.ts';
import type { Character, CharacterCardData } from '../../../models/characters/Character.ts';
import { isAdultTag } from './adultContent.ts';
import { DEPICTS_MINOR, NAMES_MINOR, normaliseWords, SAYS_IS_MINOR } from './minorWords.ts';
import { statesAgeUnder18, statesGrownAge } from './statedAge.ts';

/** The texts that describe a character. Imported cards may lack some of them. */
export type Described = Partial<
  Pick<
    CharacterCardData,
    | 'tags'
    | 'description'
    | 'personality'
    | 'scenario'
    | 'first_mes'
    | 'alternate_greetings'
    | 'creator_notes'
    | 'unused'
  >
>;

/** Whether a text, such as an image prompt, mentions a child or a teenager. */
export const mentionsMinor = (text: string): boolean => {
  const words = normaliseWords(text);
  return NAMES_MINOR.test(words) || DEPICTS_MINOR.test(words) || statesAgeUnder18(text);
};

const ONLY_IN_TAGS = /^\W*minors?\W*$/i;
const tagsOf = ({ tags }: Described): string[] => (Array.isArray(tags) ? tags.map(String) : []);

/** Finds "She is a schoolgirl". If the text also states an adult age, that sentence is about someone else. */
const isCalledMinor = (text: string): boolean => SAYS_IS_MINOR.test(normaliseWords(text)) && !statesGrownAge(text);

/** Whether a character is under 18: by a tag, a stated age, or words such as "schoolgirl". */
export function isMinor(card: Described): boolean {
  const { description, personality, scenario, first_mes, alternate_greetings, creator_notes, unused } = card;
  const greetings = [first_mes, ...(alternate_greetings ?? [])];
  const texts = [description, personality, scenario, ...greetings, creator_notes, ...Object.values(unused ?? {})];
  return (
    tagsOf(card).some((tag) => NAMES_MINOR.test(normaliseWords(tag)) || ONLY_IN_TAGS.test(tag)) ||
    texts.some((text) => typeof text === 'string' && (statesAgeUnder18(text) || isCalledMinor(text)))
  );
}

/** Whether a character is tagged as adult content. */
export const isForAdults = (card: Described): boolean => tagsOf(card).some(isAdultTag);

/** Why a card can't be imported, saved or shared, or null. Characters under 18 must not be tagged as adult content. */
export const cardProblem = (card: Described): string | null =>
  isForAdults(card) && isMinor(card) ? t("Characters under 18 can't be tagged as adult content.") : null;

/** Throws an error if the card (as JSON) is not allowed. Ignores invalid JSON. */
export function requireAllowedCard(json: string | null): void {
  let card: Described & { data?: Described };
  try {
    card = JSON.parse(json ?? '') ?? {};
  } catch {
    return;
  }
  const problem = cardProblem(card.data ?? card);
  if (problem) throw new Error(problem);
}

/** Why these characters can't be in the same scene, or null. */
export function castProblem(cast: readonly Pick<Character, 'charCard'>[]): string | null {
  const cards = cast.map(({ charCard }) => charCard.data);
  const minors = cards.filter(isMinor);
  return minors.length && cards.some((card) => isForAdults(card) && !minors.includes(card))
    ? t("Characters under 18 can't be in a scene with characters who are tagged as adult content.")
    : null;
}
