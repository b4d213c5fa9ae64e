import { phone } from '../../../../phone/ports/phone.ts';
import type { Progress } from '../../subsystems.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import {
  CHAR_IMPRESSION_TASK_ID_PREFIX,
  CONVO_KG_TASK_ID_PREFIX,
  CONVO_SUMMARY_TASK_ID_PREFIX,
} from '../../tasks/taskIds.ts';
import { messageOf } from '../../utils/errors.ts';
import { inTurn } from '../../utils/inTurn.ts';
import { BgeM3EmbeddingService } from '../BgeM3EmbeddingService.ts';
import { LTM_KG_MODEL } from '../LTM_KG_MODEL.ts';
import type { TextEmbeddings } from '../vectors.ts';
import { embedRawTexts, embedSummaries } from './embedTexts.ts';
import { findLostVectors } from './findLostVectors.ts';
import { collectGraphs, queueGraphs } from './graphs.ts';
import { collectImpressions, queueImpressions } from './impressions.ts';
import { newPass, type Pass } from './Pass.ts';
import { Reporter } from './Reporter.ts';
import { collectSummaries, queueSummaries } from './summaries.ts';

const DEFAULT_LIMIT = 50;
const MEMORY_PREFIXES = [CONVO_SUMMARY_TASK_ID_PREFIX, CONVO_KG_TASK_ID_PREFIX];
const ALL_PREFIXES = [...MEMORY_PREFIXES, CHAR_IMPRESSION_TASK_ID_PREFIX];

/**
 * Brings every memory as far as it can get: vectors, summary, graph, and then the characters' impressions. Each step is
 * recorded in the memory itself, so the next pass takes up whatever this one leaves. `limit` is how many vectors it makes
 * and summaries it takes in; with `runQueuedNow` it does the models' jobs itself. Fails at its end when a part did.
 */
export function runMemoryProcess(runQueuedNow = false, progress?: Progress, limit = DEFAULT_LIMIT): Promise<void> {
  return inTurn('memory process', async () => {
    const pass = newPass(runQueuedNow, progress, limit);
    const embeddings = await BgeM3EmbeddingService.createInstance();
    try {
      await takeSteps(pass, embeddings);
    } catch (error) {
      console.error('Error running memory process:', messageOf(error));
      throw error;
    } finally {
      await embeddings.dispose();
    }
  });
}

async function takeSteps(pass: Pass, embeddings: TextEmbeddings): Promise<void> {
  const hasKgModel = await phone.files.exists(LTM_KG_MODEL);
  const failedBefore = await failedJobs();
  const steps = [
    runQueuedTasks,
    findLostVectors,
    () => embedRawTexts(pass, embeddings),
    ...(hasKgModel ? [queueSummaries] : []),
    collectSummaries,
    () => embedSummaries(pass, embeddings),
    collectGraphs,
    ...(hasKgModel ? [queueGraphs, collectGraphs] : []),
    queueImpressions,
    collectImpressions,
  ];
  for (const [index, step] of steps.entries()) {
    await pass.failures.passOver(`Step ${index + 1} of the memory process`, () => step(pass));
  }
  TaskMgrService.kickOffBackgroundTaskQueue().catch((error) => console.error('No task will run:', messageOf(error)));
  if (pass.runNow) await addFailedJobs(pass, failedBefore);
  pass.failures.tell();
}

async function runQueuedTasks({ runNow, progress, failures }: Pass): Promise<void> {
  if (!runNow) return;
  const tasks = (await Promise.all(MEMORY_PREFIXES.map((prefix) => TaskMgrService.getPendingTasks(prefix)))).flat();
  const reporter = new Reporter(progress);
  for (const [done, { id }] of tasks.entries()) {
    await reporter.report('Processing queued task ', done, tasks.length);
    await failures.passOver(`The task ${id}`, () => TaskMgrService.executeTask(id));
  }
}

async function failedJobs(): Promise<string[]> {
  return (await Promise.all(ALL_PREFIXES.map((prefix) => TaskMgrService.getFailedTaskIds(prefix)))).flat();
}

/** Those of this pass. The task manager shows them all, and lets them try again. */
async function addFailedJobs({ failures }: Pass, before: readonly string[]): Promise<void> {
  const tasks = (await Promise.all(ALL_PREFIXES.map((prefix) => TaskMgrService.getFailedTasks(prefix)))).flat();
  for (const { id, note, error } of tasks) if (!before.includes(id)) failures.add(`${note}: ${error}`);
}
