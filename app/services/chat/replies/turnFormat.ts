import type { PromptSettings } from '../../../models/promptFormats.ts';
import type { ChatServiceMessage } from '../ChatService.ts';
import { isHarmonyPrompt, withoutDoubledStopString } from '../prompts/promptSettings.ts';

export interface FormattedBatch {
  text: string;
  grammar: string | null;
  /** "REGEN": the text takes the place of the last reply. */
  mode: 'REGEN' | null;
  image: string | null;
}

function formatTurn({ role, msg }: ChatServiceMessage, format: PromptSettings, harmony: boolean): string {
  const text = msg.trim();
  const end = harmony ? '' : format.antiprompt;
  switch (role) {
    case 'assistant':
      return format.input_suffix + (harmony ? '<|message|>' : '') + text + end;
    case 'user':
      return format.input_prefix + text + end;
    case 'system':
      return format.sys_prompt_start + text + format.antiprompt;
    case 'context':
      return format.context_prefix + text + end;
    default:
      return '';
  }
}

export function imageOfBatch(batch: ChatServiceMessage[]): string | null {
  return batch.find(({ role }) => role === 'user')?.imgPath?.replace('file://', '') ?? null;
}

/** One text in the model's own layout, ending with the header of its reply. */
export function formatBatch(batch: ChatServiceMessage[], format: PromptSettings): FormattedBatch {
  const harmony = isHarmonyPrompt(format);
  const turns = batch.map((turn) => formatTurn(turn, format, harmony)).join('');
  return {
    text: withoutDoubledStopString(turns + format.input_suffix, format.antiprompt),
    grammar: batch.findLast(({ grammar }) => grammar)?.grammar ?? null,
    mode: batch[0]?.role === 'assistant' ? 'REGEN' : null,
    image: imageOfBatch(batch),
  };
}
