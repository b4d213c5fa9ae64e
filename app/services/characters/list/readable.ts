import type { Character } from '../../../models/characters/Character.ts';
import type { Persona } from '../../../models/User.ts';
import { replacePromptPlaceholders } from '../../chat/prompts/placeholders.ts';
import { getFirstName } from '../../utils/text.ts';

/** A text of a card with everybody's name in it. */
export const readable = (text: string, { charCard, type }: Character, user: Persona) =>
  replacePromptPlaceholders(text, user, getFirstName(charCard.data.name), type);
