import type { Character } from '../../../models/characters/Character.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';
import type { ChatHistoryTurn } from '../ChatService.ts';
import { isHarmonyPrompt, markReply, withoutDoubledStopString, withoutMarks } from './promptSettings.ts';

/**
 * The prompt that starts a chat on this device: system prompt, greeting and earlier turns. The placeholders of `format`
 * are already filled; the caller fills those of the other texts in the result.
 */
export function formatPromptWithChatHistory(
  systemPrompt: string,
  format: PromptSettings,
  history: ChatHistoryTurn[],
  character: Character,
  greeting?: string | null,
): string {
  const { antiprompt: stopString, input_prefix: prefix, input_suffix: suffix } = format;
  const endingWith = (text: string, end: string) => (text.endsWith(end) ? text : text + end);
  // In Harmony each header closes the turn before it.
  const end = isHarmonyPrompt(format) ? '' : stopString;

  let prompt = systemPrompt ? format.sys_prompt_start + systemPrompt + format.sys_prompt_end : '';
  const firstMessage = greeting ?? character.charCard.data.first_mes;
  if (firstMessage) prompt += suffix + markReply(firstMessage, format) + end;
  for (const { fromUser, message } of history) {
    prompt = fromUser
      ? endingWith(prompt, end) + prefix + withoutMarks(message, format) + suffix
      : endingWith(prompt, suffix) + markReply(message, format);
  }
  return withoutDoubledStopString(endingWith(prompt, end), stopString);
}
