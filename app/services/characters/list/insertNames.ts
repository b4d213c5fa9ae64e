import type { Character, CharacterCardData } from '../../../models/characters/Character.ts';
import type { Persona } from '../../../models/User.ts';
import { replacePromptPlaceholders } from '../../chat/prompts/placeholders.ts';
import { withoutComments } from '../characterCards.ts';

interface Named extends Pick<Character, 'type'> {
  charCard: { data: Pick<CharacterCardData, 'name'> };
}

/** A card's text as the chat has it: with the names of user and character. */
export const insertNames = (text: string, { charCard, type }: Named, user: Persona) =>
  replacePromptPlaceholders(withoutComments(text), user, charCard.data.name.trim(), type);
