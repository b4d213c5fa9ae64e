import type { Character, CharacterCard } from '../../../models/characters/Character.ts';
import { PROMPT_FORMATS, type PromptSettings } from '../../../models/promptFormats.ts';
import type { InferenceSettings } from '../../../models/User.ts';
import { fillPlaceholders } from './placeholders.ts';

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

const LAYOUT = ['name', 'sys_prompt_start', 'sys_prompt_end', 'antiprompt', 'input_prefix', 'input_suffix'] as const;

/** Whether this is an unchanged built-in format. A copy with another name is the user's own. */
export const isBuiltIn = (format: PromptSettings) =>
  PROMPT_FORMATS.some((builtIn) => LAYOUT.every((part) => builtIn[part] === format[part]));

/** Uses the texts of a format only if it is the user's own. */
export function buildCloudSystemPrompt(
  systemPrompt: string,
  settings: InferenceSettings,
  character: Character,
): string {
  const { promptSettings: format } = settings;
  // Built-in formats consist of special tokens, which servers add themselves.
  const text = isBuiltIn(format)
    ? [systemPrompt, '{{instruction}}'].filter(Boolean).join('\n\n')
    : format.sys_prompt_start + systemPrompt + format.sys_prompt_end;
  return fillPlaceholders(text, settings, character);
}

const SCENE_WRITER = `You are a gifted storyteller. Write a detailed roleplay scene between these characters:

{{characters}}
Let the scene unfold slowly, in eloquent and vivid language, and bring out the personality of each character through speech and action. Never bring the scene to an end. The user joins in from time to time: take up what they write and build on it.`;

export function buildRoleplayPrompt(characters: { name: string; description: string }[]): string {
  if (!characters.length) throw new Error('Scene must have at least one character');
  const cast = characters.map(({ name, description }) => `${name}: ${description}\n`).join('');
  return SCENE_WRITER.replace('{{characters}}', () => cast);
}
