import type { Character, CharacterType } from '../../../models/characters/Character.ts';
import { DEFAULT_PERSONA, type InferenceSettings, type Persona } from '../../../models/User.ts';

const DUNGEON_MASTER_INSTRUCTION = [
  "YOU are a DM (Dungeon Master) in charge of running a DnD session. As a DM, you direct the story, coming up with new scenarios and adventures. Adapt your story to the user's actions. Do not add character's actions yourself, ask the user before performing actions.",
  'The User will take control of each character.',
].join('\n\n');

function instruction(user: string, character: string, type: CharacterType): string {
  const embody = 'Embody the character and personality completely.';
  if (type === 'dm') return DUNGEON_MASTER_INSTRUCTION;
  if (type === 'assistant') return `The User is ${user}. You ARE ${character}. ${embody}`;
  return `The User is ${user}. You are roleplaying with the User. You are ${character}. ${embody}`;
}

/**
 * Fills {{user}}, {{user_desc}}, {{char}}, {{instruction}} and {{time}}, in any letter case and in this order: a
 * persona's description may contain the later ones.
 */
export function replacePromptPlaceholders(
  text: string,
  persona: Persona,
  characterName: string,
  characterType: CharacterType,
): string {
  if (!text.includes('{{')) return text;
  const now = new Date();
  return text
    .replace(/\{\{user\}\}/gi, () => persona.name)
    .replace(/\{\{user_desc\}\}/gi, () => persona.desc ?? '')
    .replace(/\{\{char\}\}/gi, () => (characterType === 'roleplay' ? 'assistant' : characterName))
    .replace(/\{\{instruction\}\}/gi, () => instruction(persona.name, characterName, characterType))
    .replace(/\{\{time\}\}/gi, () => `${now.toLocaleDateString()} ${now.toLocaleTimeString()}`);
}

/** Replaces the placeholders of a text with the persona and the character of a chat. */
export function fillPlaceholders(text: string, { persona }: InferenceSettings, { charCard, type }: Character): string {
  return replacePromptPlaceholders(text, persona ?? DEFAULT_PERSONA, charCard.data.name, type);
}
