import type { PromptSettings } from '../../models/promptFormats.ts';
import type { ChatServiceMessage } from '../chat/ChatService.ts';

/** A model job of the background queue, as its file holds it. */
export interface TaskRecord {
  /** Its file's name: the owner's prefix, the owner's key and ".json". */
  id: string;
  type: 'summarise' | 'infer';
  /** One line for the user. */
  note: string;
  /** A `SummariseTaskInput` or an `InferTaskInput`. */
  inputJSON: string;
  queuePosition: number;
  timeTakenMs: number;
  /** A `TaskOutput`, once it has run. */
  outputJSON?: string;
  error?: string;
}

export interface SummariseTaskInput {
  /** The summariser's folder. */
  modelPath: string;
  content: string;
}

export interface InferTaskInput {
  modelPath: string;
  promptCachePath: string;
  logPath: string;
  msgs: ChatServiceMessage[];
  /** The text that the reply is made to begin with. It isn't part of the result. */
  replyStart: string;
  grammar: string;
  sysPromptStart: string;
  sysPromptEnd: string;
  antiPrompt: string;
  inputPrefix: string;
  inputSuffix: string;
}

export interface TaskOutput {
  result: string;
}

/** The five texts of a prompt format under the names that a job has for them. Placeholders are the caller's to fill. */
export function taskPromptFormat(format: PromptSettings) {
  return {
    sysPromptStart: format.sys_prompt_start,
    sysPromptEnd: format.sys_prompt_end,
    antiPrompt: format.antiprompt,
    inputPrefix: format.input_prefix,
    inputSuffix: format.input_suffix,
  };
}
