import type { Character, CharacterCardData } from '../../../models/characters/Character.ts';
import type { Persona } from '../../../models/User.ts';
import { replacePromptPlaceholders } from '../../chat/prompts/placeholders.ts';
import { getFirstName } from '../../utils/text.ts';

interface Named extends Pick<Character, 'type'> {
  charCard: { data: Pick<CharacterCardData, 'name'> };
}

/** A text of a card with everybody's name in it. */
export const readable = (text: string, { charCard, type }: Named, user: Persona) =>
  replacePromptPlaceholders(text, user, getFirstName(charCard.data.name), type);
