import { copyFile, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { CHATML_PROMPT } from '../app/models/promptFormats.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../app/models/User.ts';
import type { TaskRecord } from '../app/services/tasks/TaskRecord.ts';
import type { Notices } from '../phone/ports/notices.ts';
import { RunningApp } from './support/app.ts';
import { connectClient } from './support/client.ts';

const HOUR = 3_600_000;
const FOLDER = '/documents/task-manager';

let app: RunningApp;

/** The state of the app when its page opens. */
async function withPhone(work: (call: (name: string, ...args: unknown[]) => Promise<unknown>) => Promise<void>) {
  const { port, hash } = new URL(app.address);
  const client = await connectClient(Number(port), hash.slice(1));
  await work(client.call);
  client.close();
}

beforeEach(async () => {
  app = await RunningApp.withoutPage();
  await withPhone(async (call) => {
    for (const folder of ['models', 'task-manager/pending', 'task-manager/completed', 'task-manager/error']) {
      await call('files.makeFolder', `/documents/${folder}`);
    }
    const modelPath = '/documents/models/tiny-chat.gguf';
    await copyFile('tests/fixtures/tiny-chat.gguf', join(app.dataFolder, 'roots', modelPath));
    await call('store.setMany', {
      'inference-settings': JSON.stringify({
        ...DEFAULT_INFERENCE_SETTINGS,
        modelPath,
        promptSettings: CHATML_PROMPT,
      }),
      'enabled-apps-setting': JSON.stringify(['DreamAppScreen', 'TaskManagerAppScreen']),
      // Otherwise the device would be faster than the user.
      'do-not-process-bg-tasks-when-idle': 'true',
    });
  });
});
afterEach(() => app.close());

async function open(route: string): Promise<void> {
  await app.openPage();
  await app.page.getByRole('button', { name: 'Tap to chat' }).first().waitFor();
  await app.control('openRoute', route);
}
const press = (name: string | RegExp) => app.page.getByRole('button', { name }).last().click();
const sees = (text: string | RegExp) => app.page.getByText(text).last().waitFor();

it('shows why a task has failed, and can retry it', async () => {
  const task: TaskRecord = {
    id: 'ltm_convo_kg_1.json',
    type: 'infer',
    note: 'Construct knowledge graph',
    inputJSON: '{"modelPath":"","promptCachePath":"/caches/prompts/a","logPath":"/caches/logs/a.log","msgs":[]}',
    queuePosition: 0,
    timeTakenMs: 90_000,
  };
  const error = 'failed to load session: the prompt cache is damaged';
  await withPhone(async (call) => {
    await call('files.writeText', `${FOLDER}/error/${task.id}`, JSON.stringify({ ...task, error }));
    await call('files.writeText', `${FOLDER}/error/broken.json`, '{');
  });
  await open('TaskManagerAppScreen');
  await sees('Failed: 1');
  await sees('1 minute 30.00 seconds');
  await press(/Construct knowledge graph.*Status: Failed/);
  await sees('Try clearing the cache in the app settings before retrying.');
  await press('OK');
  await press('Retry Construct knowledge graph');
  await sees('State: Pending');
  await withPhone(async (call) => {
    expect(JSON.parse((await call('files.readText', `${FOLDER}/pending/${task.id}`)) as string)).toEqual(task);
  });
});

it('an allowed character sends one message by itself', async () => {
  await open('DreamAppScreen');
  await sees('No characters are allowed to proactively chat with you.');
  await press('James Thorne: Add');
  for (const _ of ['first', 'second']) {
    await press('Schedule Dreams Now');
    await app.page.getByText('Veyra is performing a long-running').waitFor({ state: 'hidden' });
    await sees(/^in about \d+ hours$|, \d+:\d+ [AP]M/);
  }
  await withPhone(async (call) => {
    const scheduled = (await call('notices.scheduled')) as Awaited<ReturnType<Notices['scheduled']>>;
    const own = scheduled.filter(({ notice }) => notice.id.startsWith('proactive-message-'));
    expect(own).toMatchObject([{ notice: { title: 'James Thorne' } }]);
    const [{ at } = expect.fail()] = own;
    expect(at - Date.now()).toBeGreaterThan(2.9 * HOUR);
    expect(at - Date.now()).toBeLessThan(24 * HOUR);
    const [result] = (await call('database.execute', 'SELECT Timestamp, CharacterId FROM UnreadMessage')) as {
      rows: unknown[];
    }[];
    expect(result?.rows).toEqual([{ Timestamp: at, CharacterId: 'james' }]);
  });
});

it('a background chat ends when its page is closed', async () => {
  const settings = { 'enabled-apps-setting': '["BackgroundInferenceAppScreen"]', 'start-screen': 'history' };
  await withPhone(async (call) => void (await call('store.setMany', settings)));
  const page = await app.openPage();
  await page.getByRole('button', { name: 'Veyra', exact: true }).first().click();
  await page.getByPlaceholder('Type your message here').fill('Hello');
  await press('Send');
  await sees('Hello! How are you today?');
  await page.close();
  // Otherwise it would keep its memory, hold up the tasks, and store again at its end what is deleted from now on.
  const log = join(app.dataFolder, 'roots/caches/logs/llamacpp/last_repl.log');
  await expect.poll(() => readFile(log, 'utf8')).toContain('closed');
});
