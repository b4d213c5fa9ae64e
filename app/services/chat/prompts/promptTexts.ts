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

const TEXTS = ['sys_prompt_start', 'sys_prompt_end', 'antiprompt', 'input_prefix', 'input_suffix'] as const;

const builtInsLike = (format: PromptSettings) =>
  PROMPT_FORMATS.filter((builtIn) => TEXTS.every((part) => builtIn[part] === format[part]));

/** Whether this is an unchanged built-in format. A copy with another name is the user's own. */
export const isBuiltIn = (format: PromptSettings) => builtInsLike(format).some(({ name }) => name === format.name);

/** A special token of local models, such as "<|im_start|>", "<end_of_turn>" and "[INST]". */
const TOKEN = [
  String.raw`<\|[^|<>]*\|>|<｜[^｜<>]*｜>|\[\|[^|[\]]*\|\]`,
  String.raw`<(?:start|end)_of_turn>|<thought>|<\/?s>|<[be]os>|<<\/?SYS>>|\[\/?(?:INST|SYSTEM_PROMPT)\]`,
].join('|');
/** With the name of a role that belongs to it. */
const MARKS = new RegExp(
  `(?:${TOKEN})(?:(?:system|developer|user|assistant|model|context|\\{\\{(?:user|char)\\}\\}):?\\s*(?=\\n|$|${TOKEN}))?`,
  'g',
);

/** What the user has written into a format, for servers: they add the marks themselves. */
function wordsOf(
  format: PromptSettings,
  part: 'sys_prompt_start' | 'sys_prompt_end' | 'input_prefix' | 'input_suffix',
) {
  const words = (format[part] ?? '').replace(MARKS, '');
  return words.trim() ? words : '';
}

/** A format of the user's own may have words around the system prompt. */
export function buildCloudSystemPrompt(
  systemPrompt: string,
  settings: InferenceSettings,
  character: Character,
): string {
  const { promptSettings: format } = settings;
  const text = builtInsLike(format).length
    ? [systemPrompt, '{{instruction}}'].filter(Boolean).join('\n\n')
    : wordsOf(format, 'sys_prompt_start') + systemPrompt + wordsOf(format, 'sys_prompt_end');
  return fillPlaceholders(text, settings, character);
}

/** A single request to a model, in its format. */
export function formatRequest(engine: InferenceSettings | null, text: string): string {
  if (!engine) return text;
  const { type, promptSettings: format } = engine;
  if (type === 'local') return format.input_prefix + text + format.input_suffix;
  return wordsOf(format, 'input_prefix') + text + wordsOf(format, 'input_suffix');
}

const SCENE_WRITER = `You are a gifted storyteller. Write a detailed roleplay scene between these characters:

{{characters}}
Let the scene unfold slowly, in eloquent and vivid language, and bring out the personality of each character through speech and action. Never bring the scene to an end. The user joins in from time to time: take up what they write and build on it.`;

export function buildRoleplayPrompt(characters: { name: string; description: string }[]): string {
  if (!characters.length) throw new Error('Scene must have at least one character');
  const cast = characters.map(({ name, description }) => `${name}: ${description}\n`).join('');
  return SCENE_WRITER.replace('{{characters}}', () => cast);
}
