/*
 * Lets a model form impressions of the user from the summaries of a character's recent memories.
 * Queueing builds a task for visible characters with news, and collecting stores the finished
 * text. The end of the newest memory used travels in the task's input and is stored with the
 * impression. The next pass compares memories with that time to find out what is new.
 */
import { t } from '../../../i18n/translation.ts';
import type { Character } from '../../../models/characters/Character.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';
import { DEFAULT_PERSONA, type Persona } from '../../../models/User.ts';
import { readLibrary } from '../../characters/getAllCharacters.ts';
import { replacePromptPlaceholders } from '../../chat/prompts/placeholders.ts';
import { formatPromptSettings } from '../../chat/prompts/promptSettings.ts';
import { Database } from '../../database/Database.ts';
import type { Memory } from '../../database/DBMemoryService.ts';
import { type LTMLLMSettings, UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { findJobEngine } from '../../tasks/findJobEngine.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import type { TaskRecord } from '../../tasks/TaskRecord.ts';
import { CHAR_IMPRESSION_TASK_ID_PREFIX } from '../../tasks/taskIds.ts';
import { memoryText } from '../memoryText.ts';
import { collectFinishedJobs } from './collectFinishedJobs.ts';
import { inferJob } from './inferJob.ts';
import type { Pass } from './Pass.ts';
import { Reporter } from './Reporter.ts';
import { completeFormat } from './readerFormat.ts';

/**
 * Bounds the length of the prompt. With eight new memories, only the five newest are read and
 * three are left out.
 */
const MAXIMUM_MEMORIES = 5;

/**
 * Rides in the task's `inputJSON` beside the input of the model, so that it is still there when
 * the task is collected.
 */
interface ImpressionInput {
  /** End of the newest memory that the impression is based on. Memories without a summary are used later. */
  knownUntil?: number;
}

/** Queues a task for each character with new memories since its last impression. */
export async function queueImpressions({ runNow, progress, failures }: Pass): Promise<void> {
  const { MEMORY } = await Database.getInstance();
  const [{ visible }, remembering, settings] = await Promise.all([
    readLibrary(),
    MEMORY.findCharacterIds(),
    UserSettingsService.getSetting(UserSettingKey.LTM_LLM_SETTINGS),
  ]);
  // Characters without memories are dropped here, so they don't count in the total of the
  // progress.
  const characters = visible.filter(({ id }) => remembering.includes(id));
  const reporter = new Reporter(progress);
  let count = 0;
  for (const character of characters) {
    const { name } = character.charCard.data;
    await failures.attempt(`The impression of ${character.id}`, async () => {
      const job = await impressionJob(character, settings);
      if (!job) return;
      // The number rises only for characters that get a task: if one of three has no news, the
      // last text shows 2/3. Zero are reported as complete, because the tasks are only queued
      // here.
      await reporter.report(t('{{name}} is forming an impression of you... ', { name }), ++count, characters.length, 0);
      await TaskMgrService.queueTask(job, runNow);
    });
  }
}

export async function collectImpressions(pass: Pass): Promise<void> {
  const database = await Database.getInstance();
  await collectFinishedJobs(pass, CHAR_IMPRESSION_TASK_ID_PREFIX, async (characterId, result, { inputJSON }) => {
    // An empty result doesn't replace the earlier impression.
    const impression = result.trim() || (await database.findImpressionByCharacterId(characterId))?.impression;
    // A task whose input has no such time counts as knowing everything up to now.
    const { knownUntil = Date.now() }: ImpressionInput = JSON.parse(inputJSON);
    // The time moves on even if the result was empty, so the same memories don't lead to another
    // task.
    await database.insertOrUpdateImpression(characterId, impression ?? '', knownUntil);
  });
}

async function impressionJob(character: Character, settings: LTMLLMSettings | null): Promise<TaskRecord | undefined> {
  const id = `${CHAR_IMPRESSION_TASK_ID_PREFIX}${character.id}.json`;
  const database = await Database.getInstance();
  const newest = await database.MEMORY.findMemoriesByCharacterId(character.id, { limit: MAXIMUM_MEMORIES });
  const current = await database.findImpressionByCharacterId(character.id);
  // Zero without an earlier impression, so all memories that end after 0 are new.
  const known = current?.maxTimestamp ?? 0;
  // Without new summaries the model would invent something.
  const news = newest.filter(({ maxTimestamp, summary }) => summary && maxTimestamp > known).reverse();
  // The list now runs from old to new, so the last one sets `knownUntil`. With an impression up to
  // 10 and memories ending at 12 and, still without a summary, at 14, the task knows until 12. The
  // memory of 14 is used once it has a summary.
  const last = news.at(-1);
  if (!last) return undefined;

  const [chat] = await UserSettingsService.getInferenceSettings(character.id);
  // With settings for the memory's own model, the chat's engine lends the persona and the missing
  // parts of the format. Without them the task runs on the path of the engine itself, so
  // `findJobEngine` chooses one for jobs.
  const setUp = settings ? chat : await findJobEngine(character.id);
  if (!setUp) {
    // Without an engine, the failed task can't be retried.
    await TaskMgrService.forgetFailure(id);
    return undefined;
  }
  const { name } = character.charCard.data;
  const persona = setUp.persona ?? DEFAULT_PERSONA;
  const format: PromptSettings = completeFormat(settings?.promptSettings, setUp.promptSettings);
  const subject = `${name}'s impression of ${persona.name}`;
  const job = inferJob({
    id,
    note: 'Character impression',
    name: 'ltm_char_impression',
    modelPath: settings?.baseModelPath ?? setUp.modelPath,
    format: formatPromptSettings(format, persona, name, 'assistant'),
    system: describeKnown(character, persona, current?.impression, news),
    question: `Write a succinct summary of ${subject} based on this information.`,
    replyStart: `${subject}: `,
  });
  // `inferJob` has already written its input as JSON, so it is read, extended by the time and
  // written again.
  const input: ImpressionInput = { ...JSON.parse(job.inputJSON), knownUntil: last.maxTimestamp };
  return { ...job, inputJSON: JSON.stringify(input) };
}

/**
 * Builds the system message from the personality, the earlier impression if there is one, and the
 * new summaries from old to new, parted by empty lines.
 */
function describeKnown(
  { charCard, type }: Character,
  persona: Persona,
  impression: string | undefined,
  news: readonly Memory[],
): string {
  const { name, personality } = charCard.data;
  const known = impression ? `\n\n${name}'s current knowledge of ${persona.name}: ${impression}` : '';
  return [
    `Personality of ${name}: ${replacePromptPlaceholders(personality ?? '', persona, name, type)}${known}`,
    `In a recent conversation together:\n\n${news.map(({ summary }) => memoryText(summary ?? '')).join('\n\n')}`,
  ].join('\n');
}
