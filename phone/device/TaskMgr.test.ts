/*
 * Runs the job queue on real files with a tiny chat model, and judges it mainly by the folder in
 * which each job ends up. A job is a JSON file put into "pending", and running it moves it to
 * "completed" or "error" with its outcome written inside. A job that was interrupted stays in
 * "pending". The tests share one device, and the job folders are emptied before each of them. The
 * last test starts a second device on a folder of its own, to see what survives a restart.
 */
import { copyFile, mkdir, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { LTM_SUMMARISER_PATH } from '../../app/config/folders.ts';
import { installSummariser } from '../../tests/support/summariserModel.ts';
import { device, startDevice } from '../../tests/support/testDevice.ts';
import type { ReplOptions } from '../ports/LlamaCpp.ts';
import { phone } from '../ports/phone.ts';

const FOLDER = '/documents/jobs';
const MODEL = '/documents/tiny-chat.gguf';
/**
 * Demands at least 1000 characters, which keeps a job running long enough for a test to interrupt
 * it.
 */
const ENDLESS = 'root ::= [a-z ]{1000,}';

const real = (path: string) => device.context.appPaths.real(path);
/**
 * Names of the jobs in one of the folders.
 */
const state = async (name: string) => readdir(await real(`${FOLDER}/${name}`));
const read = async (path: string) => JSON.parse(await readFile(await real(`${FOLDER}/${path}`), 'utf8'));
/**
 * Writes the file beside "pending" and then renames it into place, so that a running queue doesn't
 * meet half a job. Renaming also replaces a job of the same name in one go.
 */
const put = async (id: string, text: string) => {
  const temporary = await real(`${FOLDER}/${id}.new`);
  await writeFile(temporary, text);
  await rename(temporary, await real(`${FOLDER}/pending/${id}`));
};

/**
 * A complete order for the chat model. `changes` come last and therefore win over the defaults.
 */
const question = (text: string, changes: Record<string, unknown> = {}) => ({
  modelPath: MODEL,
  promptCachePath: '/caches/prompts/job',
  logPath: '/caches/logs/job.log',
  msgs: [
    { role: 'system', msg: 'You are kind.', grammar: null, imgPath: null },
    { role: 'user', msg: text, grammar: null, imgPath: null },
  ],
  replyStart: '',
  grammar: '',
  sysPromptStart: '<|im_start|>system\n',
  sysPromptEnd: '<|im_end|>',
  antiPrompt: '<|im_end|>',
  inputPrefix: '\n<|im_start|>user\n',
  inputSuffix: '<|im_end|>\n<|im_start|>assistant\n',
  ...changes,
});
/**
 * The input is JSON inside JSON: the job file holds it as a string, so it is encoded twice.
 */
const queue = (id: string, input: unknown, type = 'infer') =>
  put(id, JSON.stringify({ id, type, note: id, inputJSON: JSON.stringify(input), queuePosition: 0, timeTakenMs: 0 }));

beforeAll(async () => copyFile('tests/fixtures/tiny-chat.gguf', await real(MODEL)));
// Deleting the whole folder also removes the outcomes of the previous test, which the exact lists
// below would otherwise contain.
beforeEach(async () => {
  await phone.files.delete(FOLDER);
  for (const name of ['pending', 'completed', 'error'])
    await mkdir(await real(`${FOLDER}/${name}`), { recursive: true });
});

it('leaves each job in the folder that tells what became of it', async () => {
  await queue('answer', question('What is the capital of France?', { replyStart: 'The capital of' }));
  await queue('choice', question('What colour is the sky?', { grammar: 'root ::= "{" ("green" | "blue") "}"' }));
  // A character writes by itself: nobody has said anything.
  await queue('alone', question('', { msgs: [{ role: 'system', msg: 'You are kind.' }], grammar: 'root ::= "Hi"' }));
  // Names no model file on the device, so the job ends in "error".
  await queue('cloud', question('Hello', { modelPath: 'some-cloud-model' }));
  // The grammar allows the closing bracket at any time but doesn't force it, so the model can go
  // on writing letters.
  await queue('endless', question('Hello', { grammar: 'root ::= "[" [a-z ]* "]"' }));
  await queue('odd', {}, 'dance');
  await installSummariser();
  await queue('summary', { modelPath: LTM_SUMMARISER_PATH, content: 'They met.' }, 'summarise');
  // Cut off in the middle, so it can't be parsed. It is expected to stay in "pending" while the
  // others are dealt with.
  await put('broken', '{"id": "bro');

  // With null the whole queue runs. The promise settles when it is done, so the folders can be
  // checked right after.
  await phone.TaskMgr.executeTaskQueueWidget(FOLDER, null);
  expect(await state('pending')).toEqual(['broken']);
  // It holds what the jobs have read.
  expect(await phone.files.exists('/caches/prompts/job')).toBe(false);
  expect(await state('completed')).toEqual(['alone', 'answer', 'choice', 'summary']);
  expect(await state('error')).toEqual(['cloud', 'endless', 'odd']);
  const answer = await read('completed/answer');
  // The result holds what follows `replyStart`, not the given beginning "The capital of".
  expect(answer).toMatchObject({ id: 'answer', note: 'answer', outputJSON: '{"result":" France is Paris."}' });
  expect(answer.timeTakenMs).toBeGreaterThan(0);
  expect(JSON.parse((await read('completed/choice')).outputJSON).result).toMatch(/^\{(green|blue)}$/);
  expect((await read('completed/summary')).outputJSON).toBe('{"result":"They met."}');
  expect((await read('error/endless')).error).toContain('no end');
  expect((await read('error/odd')).error).toContain('"dance"');
  // Failed jobs are told by their files, not by a notice to the user.
  expect(await phone.control.shownNotices()).toEqual([]);
});

it('finds no jobs while their folder is made anew', async () => {
  const errors = vi.spyOn(console, 'error');
  // Takes away the folder that `beforeEach` has just made. All three calls have to cope with that
  // without an error in the console.
  await phone.files.delete(FOLDER);
  await phone.TaskMgr.kickOffBackgroundTaskQueue(FOLDER);
  await phone.TaskMgr.executeTaskQueueWidget(FOLDER, null);
  await phone.TaskMgr.cancelBackgroundTasksQueue();
  expect(errors).not.toHaveBeenCalled();
  errors.mockRestore();
});

it('runs one job for all who ask for it, and none that is not there', async () => {
  await queue('one', question('Hello'));

  // Both calls start before either has finished. They have to share one run, and both promises
  // must resolve.
  await Promise.all([phone.TaskMgr.executeTaskId(FOLDER, 'one'), phone.TaskMgr.executeTaskId(FOLDER, 'one')]);

  expect(await state('completed')).toEqual(['one']);
  // The job has left "pending" by now, so this call resolves without doing anything.
  await phone.TaskMgr.executeTaskId(FOLDER, 'one');
  // An id becomes part of a path, so ids that are empty or lead to another folder have to be
  // rejected.
  for (const id of ['', '..', '../one', 'a/b']) await expect(phone.TaskMgr.executeTaskId(FOLDER, id)).rejects.toThrow();
  await put('broken', 'no job');
  await expect(phone.TaskMgr.executeTaskId(FOLDER, 'broken')).rejects.toThrow("can't be read");
});

it('wants no outcome of a job that was deleted meanwhile, and that of its successor', async () => {
  await queue('deleted', question('Hello', { grammar: ENDLESS }));
  await queue('replaced', question('Hello', { grammar: ENDLESS }));
  // Not awaited, because the files are changed while both calls are under way.
  const deleted = phone.TaskMgr.executeTaskId(FOLDER, 'deleted');
  const replaced = phone.TaskMgr.executeTaskId(FOLDER, 'replaced');
  await phone.files.delete(`${FOLDER}/pending/deleted`);
  // Resolves although its job is gone. The list of completed jobs below shows that no outcome was
  // written for it.
  await deleted;
  // The engine has just begun with it, and is quick.
  await queue('replaced', question('What colour is snow?'));
  // The promise of the first order lasts until the job that took its place is done, so the outcome
  // must be the successor's.
  await replaced;
  expect(await state('completed')).toEqual(['replaced']);
  expect((await read('completed/replaced')).outputJSON).toContain('Snow is white.');
});

it('only moves a job that a crash kept from moving', async () => {
  // The outcome is already inside, and the input names no model. The job can therefore reach
  // "completed" only by being moved, not by being run.
  await put('done', JSON.stringify({ type: 'infer', inputJSON: '{}', outputJSON: '{"result":"Yes"}' }));
  await put('failed', JSON.stringify({ type: 'infer', inputJSON: '{}', error: 'No' }));
  // Instead of null, a list of ids with commas between them picks the jobs.
  await phone.TaskMgr.executeTaskQueueWidget(FOLDER, 'done,failed');
  expect([await state('completed'), await state('error')]).toEqual([['done'], ['failed']]);
});

it('names a damaged prompt cache in the words that the app looks for', async () => {
  await mkdir(await real('/caches/prompts'), { recursive: true });
  // Exists, but isn't a saved state, so loading it has to fail.
  await writeFile(await real('/caches/prompts/damaged'), 'half a state');
  await queue('one', question('Hello', { promptCachePath: '/caches/prompts/damaged' }));
  await phone.TaskMgr.executeTaskId(FOLDER, 'one');
  expect((await read('error/one')).error).toContain('failed to load session');
});

it('stops by itself for a chat and on request, and keeps what it was doing', async () => {
  const { TaskMgr, LlamaCpp } = phone;
  // `OPTIONS` stands further down, but has its value by the time the test runs.
  const CHAT = { ...OPTIONS, model: MODEL };
  // Listens before the chat starts, so that the event can't be missed.
  const ready = new Promise((resolve) => LlamaCpp.on('REPL_READY', resolve));
  await queue('long', question('Hello', { grammar: ENDLESS }));
  // Unlike the widget's call, this one returns while the job is still running.
  await TaskMgr.kickOffBackgroundTaskQueue(FOLDER);
  await LlamaCpp.repl_start(CHAT, 'chat');
  await ready;
  // The chat has displaced the job, which stays in "pending" to be run again later.
  expect(await state('pending')).toEqual(['long']);
  await queue('asked', question('Hello'));
  // A job that is asked for by name runs even during the chat, while the queue keeps waiting.
  await TaskMgr.executeTaskId(FOLDER, 'asked');
  expect([await state('pending'), await state('completed')]).toEqual([['long'], ['asked']]);

  // From now on the job takes a moment only.
  await queue('long', question('Hello'));
  // Ends the chat. Nobody starts the queue again here, so it has to go on by itself.
  await LlamaCpp.repl_send_msg('KILL', 1, null, null, null, 'chat');
  await vi.waitFor(async () => expect(await state('pending')).toEqual([]));
  expect(await state('completed')).toEqual(['asked', 'long']);

  await queue('again', question('Hello', { grammar: ENDLESS }));
  await TaskMgr.kickOffBackgroundTaskQueue(FOLDER);
  await TaskMgr.cancelBackgroundTasksQueue();
  // Not awaited, so that the kill meets a batch under way. `batch` still has to resolve, and the
  // job has to stay where it was.
  const batch = TaskMgr.executeTaskQueueWidget(FOLDER, null);
  await TaskMgr.killTaskQueueWidget();
  await batch;
  expect(await state('pending')).toEqual(['again']);
});

it('goes on without a page, after a restart and when the page has closed', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'veyra-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  await mkdir(join(folder, 'state'));
  // What a device remembers of a queue that was started earlier: its folder.
  await writeFile(join(folder, 'state/tasks.json'), JSON.stringify({ folder: FOLDER }));
  for (const name of ['pending', 'completed']) await mkdir(join(folder, 'roots', FOLDER, name), { recursive: true });
  // A job with its outcome inside needs no model, so this device can finish it by moving it.
  const done = JSON.stringify({ type: 'infer', inputJSON: '{}', outputJSON: '{"result":"Yes"}' });
  await writeFile(join(folder, 'roots', FOLDER, 'pending/done'), done);
  const restarted = await startDevice(folder);
  // The queue works in the background and there is no promise to await, so the folder is checked
  // repeatedly for up to 30 seconds.
  const untilCompleted = (...names: string[]) =>
    vi.waitFor(async () => expect(await readdir(join(folder, 'roots', FOLDER, 'completed'))).toEqual(names), {
      timeout: 30_000,
    });
  await untilCompleted('done');
  // A page has queued another one, and closes.
  restarted.page.attach();
  // Written directly into the folder, with no call that would announce it. The closing of the page
  // has to make the queue look again.
  await writeFile(join(folder, 'roots', FOLDER, 'pending/next'), done);
  restarted.page.detach();
  await untilCompleted('done', 'next');
  await restarted.ports.TaskMgr?.cancelBackgroundTasksQueue();
  // Cancelling also empties the remembered folder, so a later start has no queue to continue.
  expect(await readFile(join(folder, 'state/tasks.json'), 'utf8')).toBe('{"folder":""}');
  await restarted.close();
});

/**
 * A temperature of 0 makes the model pick its likeliest token, which keeps the replies repeatable.
 */
const OPTIONS: Omit<ReplOptions, 'model'> = {
  logFile: '/caches/logs/chat.log',
  unused: null,
  visionModel: null,
  prompt: '<|im_start|>system\nYou are kind.<|im_end|>',
  systemPrompt: 'You are kind.',
  stopString: '<|im_end|>',
  inputPrefix: '\n<|im_start|>user\n',
  inputSuffix: '<|im_end|>\n<|im_start|>assistant\n',
  sessionFile: '',
  promptCacheFile: '',
  npuDevices: '',
  temperature: 0,
  dynamicTemperatureRange: 0,
  topP: 1,
  topK: 40,
  minP: 0.1,
  contextSize: 512,
  threads: 1,
  batchSize: 8,
  flashAttention: false,
  noMemoryMapping: false,
  kvCacheType: 'f16',
  repetitionPenalty: 1,
  dryMultiplier: 0,
  dryBase: 1.75,
  dryAllowedLength: 2,
  repetitionPenaltyRange: 512,
  dryPenaltyRange: 1024,
  xtcProbability: 0,
  xtcThreshold: 0.1,
  mirostatMode: 0,
  mirostatTau: 1.2,
  mirostatEta: 0.1,
  groupAttentionFactor: 0,
  groupAttentionWidth: 0,
  gpuLayers: 0,
  longestReply: 200,
};
