/*
 * Makes the tasks that summarise conversations, and stores their results. Without settings of the
 * user a job goes to the fixed summariser; with them it becomes a prompt for the chosen model, cut
 * to that model's context. The memory's id is part of the task id, and the expected start of the
 * reply is part of the task's input, so collecting works from the finished task alone.
 */
import { phone } from '../../../../phone/ports/phone.ts';
import { LTM_SUMMARISER_PATH } from '../../../config/folders.ts';
import { GEMMA_PROMPT } from '../../../models/promptFormats.ts';
import { BYTES_PER_TOKEN, cutToFit } from '../../chat/context/contextRoom.ts';
import { Database } from '../../database/Database.ts';
import { type LTMLLMSettings, UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import type { InferTaskInput, TaskRecord } from '../../tasks/TaskRecord.ts';
import { CONVO_SUMMARY_TASK_ID_PREFIX } from '../../tasks/taskIds.ts';
import { collectFinishedJobs } from './collectFinishedJobs.ts';
import { inferJob } from './inferJob.ts';
import type { Pass } from './Pass.ts';
import { queueJobs } from './queueJobs.ts';
import { completeFormat, READER, readerFormat } from './readerFormat.ts';

const NOTE = 'Summarise conversation';
/** Tokens for the question and the summary. */
const RESERVED_TOKENS = 1024;
/** Longest context, unless the user has chosen a longer one for chats: it takes much memory and time. */
const MAXIMUM_CONTEXT = 8192;
/** For models whose file doesn't say it. */
const DEFAULT_CONTEXT = 4096;

export async function queueSummaryTask(
  memoryId: number,
  rawText: string,
  settings: LTMLLMSettings | null,
  runNow = false,
): Promise<void> {
  // Memory 12 gives the prefix followed by 12.json; collectSummaries turns that key back into the
  // number.
  const id = `${CONVO_SUMMARY_TASK_ID_PREFIX}${memoryId}.json`;
  await TaskMgrService.queueTask(await summaryJob(id, rawText, settings), runNow);
}

export async function queueSummaries(pass: Pass): Promise<void> {
  const { MEMORY } = await Database.getInstance();
  // Memories without raw text are left out, as there is nothing to summarise.
  const memories = (await MEMORY.findMemoriesWithoutSummary(pass.newest)).filter(({ rawText }) => rawText);
  // Read once, so all jobs of this batch use the same model and format.
  const settings = await UserSettingsService.getSetting(UserSettingKey.LTM_LLM_SETTINGS);
  await queueJobs(pass, 'Summarising conversation... ', CONVO_SUMMARY_TASK_ID_PREFIX, memories, ({ rawText }, id) =>
    summaryJob(id, rawText ?? '', settings),
  );
}

export async function collectSummaries(pass: Pass): Promise<void> {
  const { MEMORY } = await Database.getInstance();
  // With a budget of 50 and a returned 3, 47 remain for later steps. The old value is read before
  // the await, so a change made to pass.budget meanwhile would be overwritten.
  pass.budget -= await collectFinishedJobs(
    pass,
    CONVO_SUMMARY_TASK_ID_PREFIX,
    (key, result, { inputJSON }) => {
      // Input for the fixed summariser has no replyStart; tidy then falls back to its default.
      const { replyStart }: Partial<InferTaskInput> = JSON.parse(inputJSON);
      return MEMORY.addSummary(Number(key), tidy(result, replyStart));
    },
    pass.budget,
  );
}

/**
 * "Summary: In this conversation, Ann cooks." becomes "Ann cooks." Each replace removes the first
 * occurrence only, wherever it stands.
 */
function tidy(result: string, replyStart = ''): string {
  const summary = result.trim().replace(replyStart, '').trim();
  return summary.replace('In this conversation,', '').trim();
}

/** Longest text in bytes that the model's context can hold. */
async function maximumTextSize(modelPath: string): Promise<number> {
  const longest = await phone.LlamaCpp.contextLengthOf(modelPath).catch(() => DEFAULT_CONTEXT);
  const inChats = await UserSettingsService.getSetting(UserSettingKey.CONTEXT_LENGTH_SETTING);
  // If the file says 32768 and chats use 4096, the result is 8192; if chats use 16384, it is
  // 16384. The model's own limit is not exceeded.
  const context = Math.min(longest, Math.max(inChats, MAXIMUM_CONTEXT));
  // A context of 8192 leaves 7168 tokens for the text. Below 2048 the half is larger: 1500 leaves
  // 750 instead of 476.
  return Math.max(context - RESERVED_TOKENS, context / 2) * BYTES_PER_TOKEN;
}

async function summaryJob(id: string, rawText: string, settings: LTMLLMSettings | null): Promise<TaskRecord> {
  // Here the text goes into the task uncut; only the prompt for a chosen model is shortened.
  if (!settings) {
    const inputJSON = JSON.stringify({ modelPath: LTM_SUMMARISER_PATH, content: rawText });
    return { id, type: 'summarise', note: NOTE, inputJSON, queuePosition: 0, timeTakenMs: 0 };
  }
  return inferJob({
    id,
    note: NOTE,
    name: 'ltm_convo_summary',
    modelPath: settings.baseModelPath,
    format: await readerFormat(completeFormat(settings.promptSettings, GEMMA_PROMPT)),
    system: READER,
    question: `The following is a conversation:\n\n${cutToFit(rawText, await maximumTextSize(settings.baseModelPath))}\n\nPlease summarise the above concisely.`,
    replyStart: 'Summary: ',
  });
}
