import type { Character, CharacterCardData } from '../../../models/characters/Character.ts';
import type { Persona } from '../../../models/User.ts';
import { replacePromptPlaceholders } from '../../chat/prompts/placeholders.ts';
import { getFirstName } from '../../utils/text.ts';

interface Named extends Pick<Character, 'type'> {
  charCard: { data: Pick<CharacterCardData, 'name'> };
}

/** Replaces the placeholders in a card's text by the names of user and character. */
export const insertNames = (text: string, { charCard, type }: Named, user: Persona) =>
  replacePromptPlaceholders(text, user, getFirstName(charCard.data.name), type);
