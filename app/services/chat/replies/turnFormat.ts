import type { PromptSettings } from '../../../models/promptFormats.ts';
import type { ChatServiceMessage } from '../ChatService.ts';
import {
  HARMONY_TURN_END,
  isHarmonyPrompt,
  markReply,
  withoutDoubledStopString,
  withoutMarks,
} from '../prompts/promptSettings.ts';

export interface FormattedBatch {
  text: string;
  grammar: string | null;
  /** "REGEN": the text replaces the last reply. */
  mode: 'REGEN' | null;
  image: string | null;
}

/**
 * What ends a turn: usually the stop string. In some formats the reply's header ends the user's turn, and in Harmony
 * every header ends the turn before it.
 */
function endOf({ role }: ChatServiceMessage, next: ChatServiceMessage | undefined, format: PromptSettings): string {
  const { antiprompt: stopString, input_suffix: header } = format;
  if (isHarmonyPrompt(format)) return '';
  const isOfUser = role === 'user' || role === 'context';
  const isClosedByHeader = header !== '' && !header.startsWith(stopString);
  const goesOn = next?.role !== 'user' && next?.role !== 'system';
  return isOfUser && isClosedByHeader && goesOn ? '' : stopString;
}

function formatTurn({ role, msg }: ChatServiceMessage, end: string, format: PromptSettings): string {
  const text = msg.trim();
  switch (role) {
    case 'assistant':
      return format.input_suffix + markReply(text, format) + end;
    case 'user':
      return format.input_prefix + withoutMarks(text, format) + end;
    case 'system':
      return format.sys_prompt_start + text + end;
    case 'context':
      return (
        (isHarmonyPrompt(format) ? HARMONY_TURN_END : '') + format.context_prefix + withoutMarks(text, format) + end
      );
    default:
      return '';
  }
}

/** A text that is added to the last question: with the end of the question's turn, and the header of the reply. */
export function formatAddition(text: string, format: PromptSettings): string {
  const question: ChatServiceMessage = { role: 'user', msg: '' };
  return formatBatch([question, { role: 'context', msg: text }], format).text.slice(format.input_prefix.length);
}

export function imageOfBatch(batch: ChatServiceMessage[]): string | null {
  return batch.find(({ role }) => role === 'user')?.imgPath?.replace('file://', '') ?? null;
}

/** The turns as one text in the model's format, followed by the header of the reply. */
export function formatBatch(batch: ChatServiceMessage[], format: PromptSettings): FormattedBatch {
  const turns = batch.map((turn, index) => formatTurn(turn, endOf(turn, batch[index + 1], format), format)).join('');
  return {
    text: withoutDoubledStopString(turns + format.input_suffix, format.antiprompt),
    grammar: batch.findLast(({ grammar }) => grammar)?.grammar ?? null,
    mode: batch[0]?.role === 'assistant' ? 'REGEN' : null,
    image: imageOfBatch(batch),
  };
}
