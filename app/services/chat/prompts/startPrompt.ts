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
  // In Harmony each header closes the turn before it.
  const end = isHarmonyPrompt(format) ? '' : stopString;

  const parts: string[] = [];
  // The end of all parts. Looking at the whole text after each message would take seconds in a long chat.
  let tail = '';
  const add = (...texts: string[]) => {
    parts.push(...texts);
    tail = (tail + texts.join('')).slice(-Math.max(1, end.length, suffix.length));
  };
  const endWith = (mark: string) => {
    if (!tail.endsWith(mark)) add(mark);
  };

  if (systemPrompt) add(format.sys_prompt_start, systemPrompt, format.sys_prompt_end);
  const firstMessage = greeting ?? character.charCard.data.first_mes;
  if (firstMessage) add(suffix, markReply(firstMessage, format), end);
  for (const { fromUser, message } of history) {
    endWith(fromUser ? end : suffix);
    if (fromUser) add(prefix, withoutMarks(message, format), suffix);
    else add(markReply(message, format));
  }
  endWith(end);
  return withoutDoubledStopString(parts.join(''), stopString);
}
