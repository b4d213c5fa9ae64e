import { LLAMACPP_LOG_PATH, PROMPT_CACHE_LOCAL_FILE_PATH_BASE } from '../../../config/folders.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';
import { type InferTaskInput, type TaskRecord, taskPromptFormat } from '../../tasks/TaskRecord.ts';
import { join } from '../../utils/paths.ts';

interface InferJob {
  id: string;
  note: string;
  /** Names its log and its prompt cache. */
  name: string;
  modelPath: string;
  /** Its placeholders are filled. */
  format: PromptSettings;
  system: string;
  question: string;
  replyStart?: string;
  grammar?: string;
}

/** One question to a language model, for the background queue. */
export function inferJob({ id, note, name, modelPath, format, system, question, ...reply }: InferJob): TaskRecord {
  const input: InferTaskInput = {
    modelPath,
    promptCachePath: join(PROMPT_CACHE_LOCAL_FILE_PATH_BASE, name),
    logPath: join(LLAMACPP_LOG_PATH, `${name}.log`),
    msgs: [
      { role: 'system', msg: system, grammar: null, imgPath: null },
      { role: 'user', msg: question, grammar: null, imgPath: null },
    ],
    replyStart: reply.replyStart ?? '',
    grammar: reply.grammar ?? '',
    ...taskPromptFormat(format),
  };
  return { id, type: 'infer', note, inputJSON: JSON.stringify(input), queuePosition: 0, timeTakenMs: 0 };
}
