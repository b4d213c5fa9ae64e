/*
 * Builds the record of a task in which a language model answers one question, but neither queues
 * nor runs it. Model, messages, format and paths are all packed into `inputJSON`, so the record is
 * enough to run the task later.
 */
import { LLAMACPP_LOG_PATH, PROMPT_CACHE_LOCAL_FILE_PATH_BASE } from '../../../config/folders.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';
import { markReply } from '../../chat/prompts/promptSettings.ts';
import { type InferTaskInput, type TaskRecord, taskPromptFormat } from '../../tasks/TaskRecord.ts';
import { join } from '../../utils/paths.ts';

interface InferJob {
  id: string;
  note: string;
  /** Name of its log and prompt cache. */
  name: string;
  modelPath: string;
  /** With its placeholders filled. */
  format: PromptSettings;
  system: string;
  question: string;
  /**
   * Beginning of the answer, which the model continues, such as 'Summary: '. `markReply` adapts it
   * to the format.
   */
  replyStart?: string;
  /**
   * Limits what the model may write. Left out, it becomes an empty string.
   */
  grammar?: string;
}

/** A background task that asks a language model one question. */
export function inferJob({ id, note, name, modelPath, format, system, question, ...reply }: InferJob): TaskRecord {
  const input: InferTaskInput = {
    modelPath,
    promptCachePath: join(PROMPT_CACHE_LOCAL_FILE_PATH_BASE, name),
    logPath: join(LLAMACPP_LOG_PATH, `${name}.log`),
    msgs: [
      { role: 'system', msg: system, grammar: null, imgPath: null },
      { role: 'user', msg: question, grammar: null, imgPath: null },
    ],
    replyStart: markReply(reply.replyStart ?? '', format),
    grammar: reply.grammar ?? '',
    ...taskPromptFormat(format),
  };
  return { id, type: 'infer', note, inputJSON: JSON.stringify(input), queuePosition: 0, timeTakenMs: 0 };
}
