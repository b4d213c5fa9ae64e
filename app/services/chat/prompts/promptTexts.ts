import type { Character, CharacterCard } from '../../../models/characters/Character.ts';
import { DEFAULT_PERSONA, type InferenceSettings } from '../../../models/User.ts';
import { replacePromptPlaceholders } from './placeholders.ts';

export function buildUserDescription(): string {
  return 'Information about {{user}}: {{user_desc}}';
}

/** `overrideScene` takes the place of the card's scenario. */
export function buildCharacterDescription(
  card: CharacterCard,
  overrideScene?: string | null,
  withScene = true,
): string {
  const { description, personality, scenario } = card.data;
  const scene = withScene ? overrideScene || scenario : '';
  return [description, ...[personality, scene].filter(Boolean)].join('\n\n');
}

export function buildCharacterPrompt(character: Character, overrideScene?: string | null): string {
  return buildCharacterDescription(character.charCard, overrideScene);
}

export function buildCloudSystemPrompt(
  systemPrompt: string,
  { promptSettings, persona }: InferenceSettings,
  character: Character,
): string {
  return replacePromptPlaceholders(
    promptSettings.sys_prompt_start + systemPrompt + promptSettings.sys_prompt_end,
    persona ?? DEFAULT_PERSONA,
    character.charCard.data.name,
    character.type,
  );
}

const SCENE_WRITER = `You are a gifted storyteller. Write a detailed roleplay scene between these characters:

{{characters}}
Let the scene unfold slowly, in eloquent and vivid language, and bring out the personality of each character through speech and action. Never bring the scene to an end. The user joins in from time to time: take up what they write and build on it.`;

export function buildRoleplayPrompt(characters: { name: string; description: string }[]): string {
  if (!characters.length) throw new Error('Scene must have at least one character');
  const cast = characters.map(({ name, description }) => `${name}: ${description}\n`).join('');
  return SCENE_WRITER.replace('{{characters}}', () => cast);
}
