import { t } from '../../../i18n/translation.ts';
import type { Character, CharacterCardData } from '../../../models/characters/Character.ts';
import { isAdultTag } from './adultContent.ts';
import { NAMES_MINOR, PAINTS_MINOR, plainWords, SAYS_IS_MINOR } from './minorWords.ts';
import { statesAgeUnder18, statesGrownAge } from './statedAge.ts';

/** What is known of somebody, stored or not. Outside cards may lack any of it. */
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

/** A text, such as an image prompt, speaks of a child or a teenager. */
export const tellsOfMinor = (text: string): boolean => {
  const words = plainWords(text);
  return NAMES_MINOR.test(words) || PAINTS_MINOR.test(words) || statesAgeUnder18(text);
};

const ONLY_IN_TAGS = /^\W*minors?\W*$/i;
const tagsOf = ({ tags }: Described): string[] => (Array.isArray(tags) ? tags.map(String) : []);

/** "She is a schoolgirl." In the words of somebody grown up it is about another. */
const isCalledMinor = (text: string): boolean => SAYS_IS_MINOR.test(plainWords(text)) && !statesGrownAge(text);

/** Somebody under 18, by tag, by a stated age or in plain words. Nothing else on the card changes that. */
export function isMinor(card: Described): boolean {
  const { description, personality, scenario, first_mes, alternate_greetings, creator_notes, unused } = card;
  const greetings = [first_mes, ...(alternate_greetings ?? [])];
  const texts = [description, personality, scenario, ...greetings, creator_notes, ...Object.values(unused ?? {})];
  return (
    tagsOf(card).some((tag) => NAMES_MINOR.test(plainWords(tag)) || ONLY_IN_TAGS.test(tag)) ||
    texts.some((text) => typeof text === 'string' && (statesAgeUnder18(text) || isCalledMinor(text)))
  );
}

/** Tagged as adult content. */
export const isForAdults = (card: Described): boolean => tagsOf(card).some(isAdultTag);

/** Why a card may neither come in nor go out, or null: nobody under 18 is adult content. */
export const cardProblem = (card: Described): string | null =>
  isForAdults(card) && isMinor(card) ? t("Characters under 18 can't be tagged as adult content.") : null;

/** Fails for such a card in its stored form. One that can't be read shows nobody. */
export function requireDecentCard(json: string | null): void {
  let card: Described & { data?: Described };
  try {
    card = JSON.parse(json ?? '') ?? {};
  } catch {
    return;
  }
  const problem = cardProblem(card.data ?? card);
  if (problem) throw new Error(problem);
}

/** Why these can't be in one scene, or null. */
export function castProblem(cast: readonly Pick<Character, 'charCard'>[]): string | null {
  const cards = cast.map(({ charCard }) => charCard.data);
  const minors = cards.filter(isMinor);
  return minors.length && cards.some((card) => isForAdults(card) && !minors.includes(card))
    ? t("Characters under 18 can't be in a scene with characters who are tagged as adult content.")
    : null;
}
