import { readFile, stat } from 'node:fs/promises';
import type { HeadlessData } from '../../ports/entries.ts';
import { isPlainFileName } from '../../ports/paths.ts';
import type { AppPaths } from '../shared/AppPaths.ts';

/** The texts without which an action can do nothing. */
const NEEDED = new Map([
  ['remember', ['text']],
  ['createInferTask', ['taskId', 'modelPath', 'prompt']],
]);

/** Its message tells the sender what is wrong. */
export class BadRequest extends Error {}

/** Reads another program's request, and checks at once what would fail later: nobody is there to be told then. */
export async function readHeadlessRequest(json: string, appPaths: AppPaths): Promise<HeadlessData> {
  const texts = textsOf(json);
  const { action = '', taskId = '', modelPath = '' } = texts;
  const needed = NEEDED.get(action);
  if (!needed) throw new BadRequest(`"action" must be one of these: ${[...NEEDED.keys()].join(', ')}.`);
  for (const name of needed) if (!texts[name]?.trim()) throw new BadRequest(`"${name}" is missing.`);
  if (action === 'createInferTask') await checkTask(taskId, modelPath, appPaths);
  return texts as HeadlessData;
}

async function checkTask(id: string, model: string, appPaths: AppPaths): Promise<void> {
  if (!isPlainFileName(id)) throw new BadRequest('"taskId" must be a file name without commas.');
  const found = await appPaths
    .realSource(model)
    .then(stat)
    .catch(() => undefined);
  if (!found?.isFile())
    throw new BadRequest(`There is no model ${model}. Its path must begin with /documents/models/.`);
  for (const state of ['completed', 'error']) {
    const result = await appPaths.real(`/documents/task-manager/${state}/tasker_infer_task_${id}.json`);
    const text = await readFile(result, 'utf8').catch(() => '');
    // A task that has failed may be tried with another model.
    if (text && (state === 'completed' || text.includes(model))) {
      throw new BadRequest(`There is a result for "${id}" already. Delete ${result} to run it again.`);
    }
  }
}

function textsOf(json: string): Record<string, string> {
  let data: unknown;
  try {
    data = JSON.parse(json);
  } catch {
    // Told below.
  }
  const isRecord = typeof data === 'object' && data !== null && !Array.isArray(data);
  if (isRecord && Object.values(data as object).every((value) => typeof value === 'string')) {
    return data as Record<string, string>;
  }
  throw new BadRequest('The body must be a JSON object whose values are texts.');
}
