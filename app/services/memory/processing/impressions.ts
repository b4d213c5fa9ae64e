/*
 * Builds a task that asks a model for a character's impression of the user, and stores the
 * finished answer. The prompt joins the personality, the earlier impression and the summaries of
 * new memories. The character's id inside the task's id links the answer to its character. The
 * time of storing is kept with the impression and decides which memories are new for the next
 * task.
 */
import { t } from '../../../i18n/translation.ts';
import type { Character } from '../../../models/characters/Character.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';
import { DEFAULT_PERSONA, type Persona } from '../../../models/User.ts';
import { getAllCharacters } from '../../characters/getAllCharacters.ts';
import { replacePromptPlaceholders } from '../../chat/prompts/placeholders.ts';
import { formatPromptSettings } from '../../chat/prompts/promptSettings.ts';
import { Database } from '../../database/Database.ts';
import type { Memory } from '../../database/DBMemoryService.ts';
import { type LTMLLMSettings, UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import type { TaskRecord } from '../../tasks/TaskRecord.ts';
import { CHAR_IMPRESSION_TASK_ID_PREFIX } from '../../tasks/taskIds.ts';
import { memoryText } from '../memoryText.ts';
import { collectFinishedJobs } from './collectFinishedJobs.ts';
import { inferJob } from './inferJob.ts';
import type { Pass } from './Pass.ts';
import { Reporter } from './Reporter.ts';
import { withOwnPieces } from './readerFormat.ts';

/**
 * At most so many memories are read for a prompt, whether or not they turn out to be new.
 */
const NEWEST = 5;

/** One job for each character that has learned something of the user since its last impression. */
export async function queueImpressions({ runNow, progress, failures }: Pass): Promise<void> {
  // Neither load needs the other, so they run side by side. Without settings, the model path comes
  // from the character's own engine.
  const [characters, settings] = await Promise.all([
    getAllCharacters(),
    UserSettingsService.getSetting(UserSettingKey.LTM_LLM_SETTINGS),
  ]);
  const reporter = new Reporter(progress);
  let count = 0;
  for (const character of characters) {
    const { name } = character.charCard.data;
    await failures.passOver(`The impression of ${character.id}`, async () => {
      const job = await impressionJob(character, settings);
      if (!job) return;
      await reporter.report(t('{{name}} is forming an impression of you... ', { name }), ++count, characters.length);
      await TaskMgrService.queueTask(job, runNow);
    });
  }
}

export async function collectImpressions(pass: Pass): Promise<void> {
  const database = await Database.getInstance();
  // The key is the character's id, cut out of the task's id. The task is removed only after this
  // callback has succeeded, so a failed write leaves it for a later pass.
  await collectFinishedJobs(pass, CHAR_IMPRESSION_TASK_ID_PREFIX, async (characterId, result) => {
    // A model that had nothing to say doesn't take away what was known.
    const impression = result.trim() || (await database.findImpressionByCharacterId(characterId))?.impression;
    // The moment of storing becomes the border: a memory has to end after it to count as new. The
    // text is empty only if neither the model nor an earlier impression gave one.
    await database.insertOrUpdateImpression(characterId, impression ?? '', Date.now());
  });
}

/**
 * Returns nothing when there is no memory, no new summary or no engine. The checks of the memories
 * come first, so that the engine is looked up only when there is something to ask.
 */
async function impressionJob(character: Character, settings: LTMLLMSettings | null): Promise<TaskRecord | undefined> {
  const database = await Database.getInstance();
  const newest = await database.MEMORY.findMemoriesByCharacterId(character.id, { limit: NEWEST });
  if (!newest.length) return undefined;
  const current = await database.findImpressionByCharacterId(character.id);
  // Puts the new memories in the order in which they happened. With an impression from 15 and
  // memories ending at 30, 20 and 10, the prompt gets 20 and then 30.
  const news = newest.filter(({ maxTimestamp }) => maxTimestamp > (current?.maxTimestamp ?? 0)).reverse();
  // Out of nothing a model would make something up, and that would count as known.
  if (!news.some(({ summary }) => summary)) return undefined;

  const [setUp] = await UserSettingsService.getInferenceSettings(character.id);
  // An engine is needed even when the settings name a model, because the persona comes from it.
  if (!setUp) return undefined;
  const { name } = character.charCard.data;
  const persona = setUp.persona ?? DEFAULT_PERSONA;
  const format: PromptSettings = withOwnPieces(settings?.promptSettings, setUp.promptSettings);
  // Used in the question and again as the start of the reply, so the model continues a sentence
  // about the right two people.
  const subject = `${name}'s impression of ${persona.name}`;
  // The id depends on the character alone, so a character has the same task id in each pass.
  return inferJob({
    id: `${CHAR_IMPRESSION_TASK_ID_PREFIX}${character.id}.json`,
    note: 'Character impression',
    name: 'ltm_char_impression',
    modelPath: settings?.baseModelPath ?? setUp.modelPath,
    format: formatPromptSettings(format, persona, name, 'assistant'),
    system: whatIsKnown(character, persona, current?.impression, news),
    question: `Write a succinct summary of ${subject} based on this information.`,
    replyStart: `${subject}: `,
  });
}

/**
 * Builds the system message. A single summary among the news is enough to get here, so other
 * entries may lack theirs and count as empty text. Without an earlier impression, its paragraph is
 * left out.
 */
function whatIsKnown(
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
