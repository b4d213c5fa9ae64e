import type { PromptSettings } from '../../models/promptFormats.ts';
import type { ChatServiceMessage } from '../chat/ChatService.ts';

/** A background task for a model, as stored in its file. */
export interface TaskRecord {
  /** File name: the owner's prefix, a key and ".json". */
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
  /** Text that the reply must begin with. It isn't part of the result. */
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

/** The texts of a prompt format under their names in a task. The caller fills the placeholders. */
export function taskPromptFormat(format: PromptSettings) {
  return {
    sysPromptStart: format.sys_prompt_start,
    sysPromptEnd: format.sys_prompt_end,
    antiPrompt: format.antiprompt,
    inputPrefix: format.input_prefix,
    inputSuffix: format.input_suffix,
  };
}
