import { afterAll, beforeAll, expect, it } from 'vitest';
import { LTM_PATH } from '../app/config/folders.ts';
import { VEYRA } from '../app/models/characters/CHARACTERS.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../app/models/User.ts';
import { Database } from '../app/services/database/Database.ts';
import { UserSettingsService } from '../app/services/settings/UserSettingsService.ts';
import { TaskMgrService } from '../app/services/tasks/TaskMgrService.ts';
import { phone } from '../phone/ports/phone.ts';
import { RunningApp } from './support/app.ts';
import { installMemoryModels } from './support/memoryModels.ts';
import { OpenAiServer } from './support/openAiServer.ts';
import { RemotePhone } from './support/RemotePhone.ts';

const TWO_HOURS = 7_200_000;

let app: RunningApp;
let server: OpenAiServer;
/** Calls the device while no page is open. */
let remote: RemotePhone;

beforeAll(async () => {
  server = await OpenAiServer.start();
  app = await RunningApp.withoutPage();
  remote = new RemotePhone(app);
  await remote.connect();
  await installMemoryModels([['dog', 'puppy'], ['piano']]);
  await phone.store.setMany({
    'enabled-apps-setting': JSON.stringify(['LongTermMemoryScreen']),
    'start-screen': 'history',
  });
});
afterAll(async () => {
  await app.close();
  await server.close();
});

const button = (name: string | RegExp) => app.page.getByRole('button', { name }).first();
const field = () => app.page.getByPlaceholder('Type your message here');

async function say(text: string, answer: string): Promise<void> {
  server.willAnswer(answer);
  await field().fill(text);
  await button('Send').click();
  await app.page.getByRole('log').getByText(answer, { exact: true }).waitFor();
  await button('Copy message').waitFor();
}

/** The turn with the newest message that the engine has received. */
const received = (): string => server.requests.at(-1)?.body.messages.at(-1).content;

it('messages become memories, which are recalled once in a later chat', async () => {
  const [local = DEFAULT_INFERENCE_SETTINGS] = await UserSettingsService.getInferenceSettings();
  const cloud = { ...local, type: 'openai', modelPath: server.chatEndpoint, apiModel: 'test' } as const;
  await UserSettingsService.saveInferenceSettings(cloud);
  await app.openPage();
  await button(/^Veyra$/).click();
  await field().waitFor();
  await say('My dog ran away.', 'Oh no!');
  await say('He is back.', 'Good.');
  await say('He was at the lake.', 'Was he wet?');
  await say('Very.', 'Poor thing.');
  await say('I play the piano.', 'Lovely.');
  const collected = () => app.page.evaluate(() => veyraPhone.database.execute('SELECT Id FROM Memories'));
  await expect.poll(async () => (await collected())[0]?.rows).toHaveLength(2);

  await remote.connect();
  const database = await Database.getInstance();
  expect((await database.MEMORY.getAllMemories()).map(({ rawText, summary }) => [rawText, summary])).toEqual([
    ['User: My dog ran away.\nVeyra: Oh no!\nUser: He is back.\nVeyra: Good.\nUser: He was at the lake.\n', null],
    ['Veyra: Was he wet?\nUser: Very.\nVeyra: Poor thing.\nUser: I play the piano.\nVeyra: Lovely.\n', null],
  ]);
  // Impressions need a local model.
  await UserSettingsService.saveInferenceSettings(local);

  await app.page.reload();
  await button(/^Veyra$/).waitFor();
  await app.control('openRoute', 'LongTermMemoryScreen');
  await button('Ingest now').click();
  // Missing if Veyra has already done it by itself.
  await app.page
    .getByText('Summarising conversation')
    .waitFor({ timeout: 10_000 })
    .catch(() => undefined);
  await app.page.getByText('Veyra is performing a long-running').waitFor({ state: 'hidden' });
  expect(await app.page.getByText('Error').count()).toBe(0);

  await remote.connect();
  for (const memory of await database.MEMORY.getAllMemories()) {
    expect(memory).toMatchObject({ rawTextEmbeddingsCreated: true, summaryEmbeddingsCreated: true });
    expect([memory.summary, memory.knowledgeGraphJSON]).not.toContain(null);
  }
  const files = (await phone.files.list(LTM_PATH)).map(({ name }) => name);
  expect(files.filter((name) => name.endsWith('.vvdb'))).toEqual(['veyra_l0.vvdb', 'veyra_l1.vvdb']);
  expect((await database.findImpressionByCharacterId(VEYRA.id))?.impression).toBeTruthy();
  const { getPendingTaskIds, getCompletedTaskIds, getFailedTaskIds } = TaskMgrService;
  expect([await getPendingTaskIds(), await getCompletedTaskIds(), await getFailedTaskIds()]).toEqual([[], [], []]);

  await phone.database.execute('UPDATE Memories SET MaxTimestamp = MaxTimestamp - ?', [TWO_HOURS]);
  await UserSettingsService.saveInferenceSettings(cloud);
  await app.page.reload();
  await button(/^Veyra$/).click();
  await field().waitFor();
  await say('Is my dog at home?', 'He is.');
  expect(received()).toContain('Veyra remembers a previously 2 hours ago:\n[User: My dog ran away.');
  await say('Is my dog at home?', 'Still.');
  expect(received()).toBe('Is my dog at home?');
});
