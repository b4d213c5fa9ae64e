/*
 * Gets knowledge graphs for summarised memories in two halves: one queues tasks for a model, the
 * other stores their results. The memory's id travels inside the task's id and comes back as the
 * key when the task is collected. A summary that yields no grammar gets an empty graph at once and
 * needs no task.
 */
import { phone } from '../../../../phone/ports/phone.ts';
import { PROMPT_CACHE_LOCAL_FILE_PATH_BASE } from '../../../config/folders.ts';
import { GEMMA_PROMPT } from '../../../models/promptFormats.ts';
import { Database } from '../../database/Database.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { CONVO_KG_TASK_ID_PREFIX } from '../../tasks/taskIds.ts';
import { join } from '../../utils/paths.ts';
import { askTagger } from '../../utils/tagger/askTagger.ts';
import { LTM_KG_MODEL } from '../LTM_KG_MODEL.ts';
import { memoryText } from '../memoryText.ts';
import { collectFinishedJobs } from './collectFinishedJobs.ts';
import { graphGrammar } from './graphGrammar.ts';
import { inferJob } from './inferJob.ts';
import type { Pass } from './Pass.ts';
import { queueJobs } from './queueJobs.ts';
import { completeFormat, READER, readerFormat } from './readerFormat.ts';

const NAME = 'ltm_kg';
const QUESTION = [
  "Construct a knowledge graph representing this information, capturing as many relationships between entities as possible. Use whole worlds in subject, object, and relationship. For example 'Alice' -> 'talks to' -> 'Bob'. Provide your response in JSON in the following format:",
  '{{"subject": "<subject entity>", "relationship": "<relationship between entities>", "object": "<object entity>"}}',
].join('\n\n');

/** Queues graphs for memories with a summary. Without names or relations the graph is empty. */
export async function queueGraphs(pass: Pass): Promise<void> {
  const { MEMORY } = await Database.getInstance();
  // Summaries are checked after the query, so fewer memories than `newest` may remain.
  const memories = (await MEMORY.findMemoriesWithoutKnowledgeGraphJSON(pass.newest)).filter(({ summary }) => summary);
  // Without work, the prompt cache stays as it is and no settings are read.
  if (!memories.length) return;
  const settings = await UserSettingsService.getSetting(UserSettingKey.LTM_LLM_SETTINGS);
  const format = await readerFormat(completeFormat(settings?.promptSettings, GEMMA_PROMPT));
  // The same path that `inferJob` gives these tasks as their prompt cache. It is cleared once,
  // before the first new task is queued.
  await phone.files.delete(join(PROMPT_CACHE_LOCAL_FILE_PATH_BASE, NAME));
  await queueJobs(pass, 'Constructing knowledge graph... ', CONVO_KG_TASK_ID_PREFIX, memories, async (memory, id) => {
    const summary = memoryText(memory.summary ?? '');
    const grammar = graphGrammar(await askTagger('deconstructForKG', summary));
    // The empty array is stored as a finished graph, and returning nothing keeps `queueJobs` from
    // queueing a task.
    if (!grammar) {
      await MEMORY.addKnowledgeGraph(memory.id, '[]');
      return undefined;
    }
    return inferJob({
      id,
      note: 'Construct knowledge graph',
      name: NAME,
      modelPath: settings?.baseModelPath ?? LTM_KG_MODEL,
      format,
      system: READER,
      question: `The following is a conversation summary:\n            \n${summary}\n\n${QUESTION}`,
      grammar,
    });
  });
}

export async function collectGraphs(pass: Pass): Promise<void> {
  const { MEMORY } = await Database.getInstance();
  // The key is text: `ltm_convo_kg_7.json` gives '7', which becomes the id 7 of the memory.
  await collectFinishedJobs(pass, CONVO_KG_TASK_ID_PREFIX, (key, result) =>
    MEMORY.addKnowledgeGraph(Number(key), result),
  );
}
