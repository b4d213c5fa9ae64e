/*
 * Runs the benchmark classes against a small real model, a local server that records what is
 * shared, and alerts that are answered by a mock. The first test goes from selection to sharing,
 * the second covers an engine that falls silent, and the third covers reports, refusal and
 * deletion. The tests share one database, so the third uses a model name of its own.
 */
import { readFile } from 'node:fs/promises';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { VendorServer } from '../../../tests/support/vendorServer.ts';
import { PROMPT_CACHE_LOCAL_FILE_PATH_BASE, SESSIONS_LOCAL_FILE_PATH_BASE } from '../../config/folders.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../models/User.ts';
import type { ChatService } from '../chat/ChatService.ts';
import { makeStartFolders } from '../startup/storageFolders.ts';
import { dirname } from '../utils/paths.ts';

const vendor = await VendorServer.start();
// Has to be set before the modules below load. Static imports would be evaluated before this
// assignment, so those modules are imported dynamically.
globalThis.veyraConfig = { VEYRA_API_URL: vendor.url };
const { ModelBenchmarks, benchmarkStatus } = await import('./ModelBenchmarks.ts');
const { BenchmarkRuns } = await import('./BenchmarkRuns.ts');
const { askModel } = await import('./askModel.ts');
const { Database } = await import('../database/Database.ts');
const { UserSettingsService } = await import('../settings/UserSettingsService.ts');

/** Presses the last button of alerts with two buttons. */
const alerts = vi.fn(async (_title: string, _message?: string) => 1);
/**
 * Inserted directly into the database, so this model needs no file.
 */
const run = {
  modelName: 'old.gguf',
  dateRun: '2026-12-31T19:42:07.318Z',
  timeTakenMs: 900,
  prefillTps: 92.67,
  decodeTps: 16,
  maxRam: 1024,
  maxCpu: 54.6,
  prompt: 'Hi',
  antiprompt: '</s>',
  response: 'Hello',
  hardwareAcceleration: 'cpu',
  ngl: 0,
};

beforeAll(async () => {
  await makeStartFolders();
  // Can be listed as a model but not loaded, which gives the error that the first test needs.
  await phone.files.writeText('/documents/models/broken.gguf', 'no model');
  await phone.files.writeBytes('/documents/models/tiny.gguf', await readFile('tests/fixtures/tiny-chat.gguf'));
  await UserSettingsService.saveInferenceSettings(DEFAULT_INFERENCE_SETTINGS);
});
beforeEach(() => {
  // Forgets earlier calls but keeps the answer, so each test can compare the full list of its own
  // alerts.
  alerts.mockClear();
  vi.spyOn(phone.alerts, 'show').mockImplementation(alerts as never);
});
afterAll(() => vendor.close());

test('an error of one model is shown; the others run, and are listed and shared', async () => {
  const benchmarks = new ModelBenchmarks();
  await benchmarks.init();
  // Neither has runs, so this is also the order of the files: the broken model runs first, and the
  // other has to run after its error.
  expect(benchmarks.state.getState().models).toMatchObject([
    { modelName: 'broken.gguf', runs: 0 },
    { modelName: 'tiny.gguf', runs: 0 },
  ]);
  benchmarks.handleSelectModel('tiny.gguf');
  benchmarks.handleSelectModel('broken.gguf');
  // The spaces at both ends show that the prompt reaches the server untrimmed.
  benchmarks.state.setState({ prompt: ' Please write a brief history of the world. ' });
  // Files that belong to chats. Each must afterwards be the only one in its folder: the benchmark
  // may neither delete them nor leave its own files beside them.
  const others = [`${PROMPT_CACHE_LOCAL_FILE_PATH_BASE}/veyra`, `${SESSIONS_LOCAL_FILE_PATH_BASE}/a chat`];
  for (const file of others) await phone.files.writeText(file, 'prepared');
  await benchmarks.runNow();
  for (const file of others) {
    const folder = await phone.files.list(dirname(file));
    expect(folder.map(({ path }) => path)).toEqual([file]);
  }
  expect(benchmarkStatus.getState().status).toBeNull();
  // The exact list also proves that storing the run raised no alert, and that sharing was offered
  // once for the whole batch.
  expect(alerts.mock.calls).toEqual([
    ['Failed to run benchmark', expect.stringContaining('for model: broken.gguf; Error: ')],
    ['Share Results', expect.stringContaining("the prompt with the model's reply"), expect.anything()],
    ['Success', 'Benchmark results shared successfully.'],
  ]);
  expect(vendor.shared).toMatchObject([
    {
      model_name: 'tiny.gguf',
      prompt: ' Please write a brief history of the world. ',
      response: expect.stringMatching(/\w/),
      hardware_acceleration: 'cpu',
    },
  ]);
  // Measured values differ from run to run, so they are only required to be above zero.
  for (const name of ['prefill_tps', 'decode_tps', 'ram_usage', 'time_taken_milliseconds']) {
    expect(vendor.shared[0]?.[name]).toBeGreaterThan(0);
  }

  // Without its file the model must still be listed for its stored run, and now comes first with 1
  // run against 0.
  await phone.files.delete('/documents/models/tiny.gguf');
  await benchmarks.init();
  expect(benchmarks.state.getState().models).toMatchObject([
    { modelName: 'tiny.gguf', runs: 1 },
    { modelName: 'broken.gguf', runs: 0 },
  ]);
});

test('a run ends if the engine stops responding', async () => {
  vi.useFakeTimers();
  const ignored = () => {};
  // Drops all handlers, so that only the timeout can end the promise.
  const silent = { onProgress: ignored, onError: ignored, onReady: ignored, onMessage: ignored, onStats: ignored };
  // The expectation is attached before the clock moves. Otherwise the promise would be rejected
  // while nothing handles it.
  const answer = expect(askModel(silent as unknown as ChatService, 'Hi', ignored)).rejects.toThrow('does not answer');
  // Exactly the limit in `askModel`, 300,000 ms, counted from its start because no event restarts
  // it.
  await vi.advanceTimersByTimeAsync(5 * 60_000);
  await answer;
  // The next test waits for real work, which fake timers could hold up.
  vi.useRealTimers();
});

test('runs have a report, and can be shared and deleted', async () => {
  const database = await Database.getInstance();
  // Covers no layers, an unknown number and a large one. The cast lets null past the type; the
  // report shows it as -1.
  for (const ngl of [0, null, 999]) await database.insertModelBenchmarkRun({ ...run, ngl: ngl as number });
  const details = new BenchmarkRuns('old.gguf');
  const now = () => details.state.getState();
  await details.load();
  const ids = now().runs?.map(({ id }) => id) ?? [];
  const reports: string[] = [];
  for (const id of ids) {
    await details.openReport(id);
    reports.push(now().report?.text ?? '');
  }
  expect(reports.map((text) => /Layers Offloaded: (.+)/.exec(text)?.[1])).toEqual(['0', '-1', '999']);
  // The run's 1024 bytes appear as 1 KB.
  expect(reports[0]).toContain('\nTime taken: 900ms\nPrefill TPS: 92.67\nDecode TPS: 16\nMax RAM Usage: 1 KB\nMax CPU');

  vendor.refusal = { status: 400, body: 'Too old a version' };
  // The report opened last in the loop is still open, so this shares the third run.
  await details.shareReport();
  // The refusal's body is the message, and the title is that of sharing because the run was found.
  expect(alerts).toHaveBeenLastCalledWith('Error Sharing Benchmark', 'Too old a version');
  expect(now().report?.isSharing).toBe(false);

  // With the middle run selected only that one goes. This empties the selection, so the second
  // call deletes the two that are left.
  details.select(ids[1] as number);
  await details.delete();
  expect(now().runs?.map(({ id }) => id)).toEqual([ids[0], ids[2]]);
  await details.delete();
  expect(now().runs).toEqual([]);
});
