import type { CharacterType } from '../../../models/characters/Character.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';
import type { Persona } from '../../../models/User.ts';
import { replacePromptPlaceholders } from './placeholders.ts';

/** Fills the placeholders of a format, except those of `context_prefix`. */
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

/** Harmony formats have it in their prefix and suffix, but not in their context prefix. */
export const HARMONY_TURN_END = '<|end|>\n';

/** Harmony formats mark the beginning of each text with a token. */
export function isHarmonyPrompt(format: PromptSettings): boolean {
  return format.sys_prompt_start.includes('<|start|>') && format.sys_prompt_start.includes('<|message|>');
}

/** A reply as it follows its header. Harmony needs a token before it, unless the text names its channels itself. */
export function markReply(text: string, format: PromptSettings): string {
  return isHarmonyPrompt(format) && !text.startsWith('<|channel|>') ? `<|message|>${text}` : text;
}

/** Where two parts meet, both may bring the stop string: keeps one. */
export function withoutDoubledStopString(text: string, stopString: string): string {
  return stopString ? text.replaceAll(stopString + stopString, () => stopString) : text;
}

/** Special tokens such as "<|im_start|>" and "[INST]". */
export const MARK = /<[^<>\s]+>|\[[^[\]\s]+\]/g;

/**
 * The text of a turn that others may have written. With the format's own marks it would end its turn and begin another:
 * a sign that nobody sees takes their meaning from them.
 */
export function withoutMarks(text: string, format: PromptSettings): string {
  const { sys_prompt_start, input_prefix, input_suffix, context_prefix, antiprompt } = format;
  const marks = new Set(
    [sys_prompt_start, input_prefix, input_suffix, context_prefix, antiprompt].join(' ').match(MARK),
  );
  return [...marks].reduce((kept, mark) => kept.replaceAll(mark, `${mark[0]}\u200b${mark.slice(1)}`), text);
}
