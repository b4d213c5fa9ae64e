import type { CharacterType } from '../../../models/characters/Character.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';
import type { Persona } from '../../../models/User.ts';
import { replacePromptPlaceholders } from './placeholders.ts';

/** A copy of the format with the names of this chat; `context_prefix` keeps its placeholders. */
export function formatPromptSettings(
  format: PromptSettings,
  persona: Persona,
  characterName: string,
  characterType: CharacterType,
): PromptSettings {
  const fill = (text: string) => replacePromptPlaceholders(text, persona, characterName, characterType);
  return {
    ...format,
    sys_prompt_start: fill(format.sys_prompt_start),
    sys_prompt_end: fill(format.sys_prompt_end),
    antiprompt: fill(format.antiprompt),
    input_prefix: fill(format.input_prefix),
    input_suffix: fill(format.input_suffix),
  };
}

/** Stands at the head of a Harmony format's prefix and suffix, but not of its context prefix. */
export const HARMONY_TURN_END = '<|end|>\n';

/** Harmony formats mark where a reply's text begins. */
export function isHarmonyPrompt(format: PromptSettings): boolean {
  return format.sys_prompt_start.includes('<|start|>') && format.sys_prompt_start.includes('<|message|>');
}

/** The text of a reply behind its header: Harmony wants it marked, unless it names its channels itself. */
export function markReply(text: string, format: PromptSettings): string {
  return isHarmonyPrompt(format) && !text.startsWith('<|channel|>') ? `<|message|>${text}` : text;
}

/** Texts that end and texts that begin with the stop string meet: one is enough. */
export function withoutDoubledStopString(text: string, stopString: string): string {
  return stopString ? text.replaceAll(stopString + stopString, () => stopString) : text;
}
