/*
 * Runs the long-term memory work as ordered lists of steps that share one pass. The full run works
 * off waiting tasks first, then goes from raw texts through summaries to graphs and impressions,
 * so that later steps find what earlier ones stored. The short exchange uses some of the same
 * steps, but embeds nothing. Both take their turn under the same key. A failed step is recorded in
 * the pass while the others go on, and the first failure is thrown after the last step.
 */
import { inTurn } from '../../../../phone/ports/inTurn.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import type { Progress } from '../../subsystems.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import {
  CHAR_IMPRESSION_TASK_ID_PREFIX,
  CONVO_KG_TASK_ID_PREFIX,
  CONVO_SUMMARY_TASK_ID_PREFIX,
} from '../../tasks/taskIds.ts';
import { messageOf } from '../../utils/errors.ts';
import { BgeM3EmbeddingService } from '../BgeM3EmbeddingService.ts';
import { finishTalks } from '../collecting/finishTalks.ts';
import { EmbeddingsOnDemand } from '../embeddings/EmbeddingsOnDemand.ts';
import { LTM_KG_MODEL } from '../LTM_KG_MODEL.ts';
import type { TextEmbeddings } from '../memoryVectors.ts';
import { embedRawTexts, embedSummaries } from './embedTexts.ts';
import { findLostVectors } from './findLostVectors.ts';
import { collectGraphs, queueGraphs } from './graphs.ts';
import { collectImpressions, queueImpressions } from './impressionTasks.ts';
import { newPass, type Pass } from './Pass.ts';
import { Reporter } from './Reporter.ts';
import { collectSummaries, queueSummaries } from './summaries.ts';

const DEFAULT_LIMIT = 50;
const NEWEST_BESIDE_CHAT = 20;
/**
 * Only these are run at once by runQueuedTasks; failures are looked up for impressions too.
 */
const MEMORY_PREFIXES = [CONVO_SUMMARY_TASK_ID_PREFIX, CONVO_KG_TASK_ID_PREFIX];
const ALL_PREFIXES = [...MEMORY_PREFIXES, CHAR_IMPRESSION_TASK_ID_PREFIX];

/**
 * Creates the missing vectors, summaries and graphs of all memories, then the characters' impressions. The next pass
 * goes on where this one stops. `limit` applies to vectors and summaries. With `runQueuedNow` the models run now
 * instead of in the background. Throws at the end if a part has failed.
 */
export function runMemoryProcess(runQueuedNow = false, progress?: Progress, limit = DEFAULT_LIMIT): Promise<void> {
  return inTurn('memory process', async () => {
    const pass = newPass(runQueuedNow, progress, limit);
    // The setting is read again before each step, so switching background tasks off ends a running
    // pass at the next step.
    if (!runQueuedNow) pass.mayContinue = () => TaskMgrService.backgroundTasksEnabled;
    // Stands before the try: if this rejects, no step runs and there is nothing to dispose of.
    await BgeM3EmbeddingService.findModel();
    const embeddings = new EmbeddingsOnDemand();
    try {
      await runAllSteps(pass, embeddings);
    } catch (error) {
      console.error('Error running memory process:', messageOf(error));
      throw error;
    } finally {
      await embeddings.dispose();
    }
  });
}

/** Stores the results of finished tasks, and queues some of the next ones. Needs no model, and takes little time. */
export function exchangeTasks(): Promise<void> {
  return inTurn('memory process', async () => {
    const pass = { ...newPass(false), newest: NEWEST_BESIDE_CHAT };
    // Without the graph model, finished summaries and graphs are still stored; just no new ones
    // are queued.
    await runSteps(pass, [
      collectSummaries,
      collectGraphs,
      ...((await hasKgModel()) ? [queueSummaries, queueGraphs] : []),
      collectImpressions,
      queueImpressions,
    ]);
    pass.failures.throwFirst();
  });
}

async function runAllSteps(pass: Pass, embeddings: TextEmbeddings): Promise<void> {
  const isGraphed = await hasKgModel();
  // Must be read before the first step, because addFailedJobs tells new failures from old ones by
  // these ids.
  const failedBefore = await failedJobs();
  // Summaries are collected before embedSummaries, so that new ones get their vectors in this
  // pass. The second collectGraphs picks up what has finished since the first.
  await runSteps(pass, [
    runQueuedTasks,
    () => finishTalks(),
    findLostVectors,
    () => embedRawTexts(pass, embeddings),
    ...(isGraphed ? [queueSummaries] : []),
    collectSummaries,
    () => embedSummaries(pass, embeddings),
    collectGraphs,
    ...(isGraphed ? [queueGraphs, collectGraphs] : []),
    queueImpressions,
    collectImpressions,
  ]);
  // Not awaited, so the pass ends without waiting for the queue; the catch handles a rejection
  // that nobody else would see.
  TaskMgrService.kickOffBackgroundTaskQueue().catch((error) => console.error('No task will run:', messageOf(error)));
  if (pass.runNow) await addFailedJobs(pass, failedBefore);
  pass.failures.throwFirst();
}

const hasKgModel = () => phone.files.exists(LTM_KG_MODEL);

async function runSteps(pass: Pass, steps: readonly ((pass: Pass) => Promise<void>)[]): Promise<void> {
  // Numbers depend on the list: collectSummaries is step 6 with the graph model and step 5 without
  // it.
  for (const [index, step] of steps.entries()) {
    if (!pass.mayContinue()) break;
    await pass.failures.attempt(`Step ${index + 1} of the memory process`, () => step(pass));
  }
}

async function runQueuedTasks({ runNow, progress, failures }: Pass): Promise<void> {
  if (!runNow) return;
  // Promise.all keeps the order of the prefixes, so summaries run before graphs.
  const tasks = (await Promise.all(MEMORY_PREFIXES.map((prefix) => TaskMgrService.getPendingTasks(prefix)))).flat();
  const reporter = new Reporter(progress);
  for (const [done, { id }] of tasks.entries()) {
    await reporter.report('Processing queued task ', done, tasks.length);
    await failures.attempt(`The task ${id}`, () => TaskMgrService.executeTask(id));
  }
}

async function failedJobs(): Promise<string[]> {
  return (await Promise.all(ALL_PREFIXES.map((prefix) => TaskMgrService.getFailedTaskIds(prefix)))).flat();
}

/** Adds tasks that have failed in this pass. The task manager shows all failed tasks. */
async function addFailedJobs({ failures }: Pass, before: readonly string[]): Promise<void> {
  const tasks = (await Promise.all(ALL_PREFIXES.map((prefix) => TaskMgrService.getFailedTasks(prefix)))).flat();
  // With a failed before and a and b failed now, only b is added.
  for (const { id, note, error } of tasks) if (!before.includes(id)) failures.add(`${note}: ${error}`);
}
