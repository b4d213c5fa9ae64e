/*
 * Takes one pending job from its file to its outcome. `runJob` reads the record, `attempt` turns
 * the work into a result or an error text, and the file stores that and moves. The record's type
 * decides whether the translator or the engine does the work. When an abort makes the work fail,
 * nothing is written, so the job can start again from the beginning.
 */
import { rm } from 'node:fs/promises';
import type { CTranslate2 } from '../../ports/CTranslate2.ts';
import type { Engine } from '../LlamaCpp/Engine.ts';
import { isStateFileReadable } from '../LlamaCpp/stateFile.ts';
import type { AppPaths } from '../shared/AppPaths.ts';
import { type InferInput, inferPrompt } from './inferPrompt.ts';
import type { JobFile, JobRecord, Outcome } from './JobFile.ts';

/** In characters. Longer results are cut. */
const LONGEST_RESULT = 2048;

export interface JobTools {
  engine: Engine;
  appPaths: AppPaths;
  translator: CTranslate2;
}

/** Runs a pending job and moves its file. An aborted job remains pending. */
export async function runJob(file: JobFile, tools: JobTools, signal: AbortSignal): Promise<void> {
  // Goes round again only if the file was changed or deleted during the work. A deleted file then
  // reads as undefined, which ends the loop.
  for (let isDone = false; !isDone; ) {
    const record = await file.read();
    if (!record || signal.aborted) return;
    // A pending file that already has an outcome was written but not moved. Only the move is made
    // up for; the work isn't repeated.
    if (record.error !== undefined || record.outputJSON !== undefined) {
      return file.moveOut(record.error === undefined ? 'completed' : 'error');
    }
    const outcome = await attempt(record, tools, signal);
    if (!outcome) return;
    // Returns false if the job was replaced in the meantime. The new job then runs too.
    isDone = await file.finish(record, outcome);
    if (isDone) await dropState(file, record, tools);
  }
}

/** Deletes the engine's saved state for this kind of job, because it contains the text that was read. */
async function dropState(file: JobFile, { inputJSON }: JobRecord, { appPaths }: JobTools): Promise<void> {
  try {
    const { promptCachePath }: Partial<InferInput> = JSON.parse(inputJSON);
    // The finished job has already left the pending folder, so it doesn't count itself here. The
    // file stays while another pending job names it.
    if (!promptCachePath || (await file.isPendingFor(promptCachePath))) return;
    await rm(await appPaths.real(promptCachePath), { force: true });
  } catch (error) {
    // Only logged, because the job's outcome is already stored and must stand.
    console.error(`The state of the task ${file.id} is still there:`, error);
  }
}

async function attempt(record: JobRecord, tools: JobTools, signal: AbortSignal): Promise<Outcome | undefined> {
  const began = performance.now();
  const timeTakenMs = () => Math.round(performance.now() - began);
  try {
    const result = await resultOf(record, tools, signal);
    return { outputJSON: JSON.stringify({ result }), timeTakenMs: timeTakenMs() };
  } catch (error) {
    // A failure after an abort is taken for its consequence, not for the job's own error. Work
    // that succeeds in spite of the abort still returns its result above.
    if (signal.aborted) return undefined;
    return { error: error instanceof Error ? error.message : String(error), timeTakenMs: timeTakenMs() };
  }
}

async function resultOf({ type, inputJSON }: JobRecord, tools: JobTools, signal: AbortSignal): Promise<string> {
  // Input that can't be parsed throws, as an unknown type does below. `attempt` makes both the
  // error of the job.
  const input = JSON.parse(inputJSON);
  if (type === 'summarise') return tools.translator.summarise_bart(input.modelPath, input.content);
  if (type === 'infer') return infer(input, tools, signal);
  throw new Error(`There is no task of the type "${type}".`);
}

async function infer(input: InferInput, { engine, appPaths }: JobTools, signal: AbortSignal): Promise<string> {
  const cacheFile = await appPaths.real(input.promptCachePath);
  if (!(await isStateFileReadable(cacheFile))) throw new Error('failed to load session: the prompt cache is damaged');
  const call = engine.call('infer', {
    devices: engine.devices,
    workFolder: appPaths.workFolder,
    model: await appPaths.realSource(input.modelPath).catch(() => {
      throw new Error('Background tasks need a model that runs on this computer.');
    }),
    cacheFile,
    logFile: await appPaths.real(input.logPath),
    prompt: inferPrompt(input),
    stopString: input.antiPrompt,
    grammar: input.grammar,
    contextSize: 0,
    tokenLimit: LONGEST_RESULT,
    isJob: true,
  });
  const stop = () => call.tell({ kind: 'stop' });
  signal.addEventListener('abort', stop);
  // The signal may have aborted during the awaits above. Its event fires only once, so the new
  // listener would miss that.
  if (signal.aborted) stop();
  return call.answer.finally(() => signal.removeEventListener('abort', stop));
}
