import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { Database } from '../app/services/database/Database.ts';
import { UserPreferences } from '../app/services/settings/UserPreferences.ts';
import { phone } from '../phone/ports/phone.ts';
import { RunningApp } from './support/app.ts';
import { installMemoryModels } from './support/memoryModels.ts';
import { RemotePhone } from './support/RemotePhone.ts';

let app: RunningApp;
/** Calls the device while no page is open. */
let remote: RemotePhone;

beforeAll(async () => {
  app = await RunningApp.withoutPage();
  remote = new RemotePhone(app);
  await remote.connect();
  await installMemoryModels([['ball']]);
  await phone.store.setMany({
    'enabled-apps-setting': JSON.stringify(['LongTermMemoryScreen', 'DreamAppScreen']),
    'proactive-chat-allowed-characters-setting': JSON.stringify(['james']),
    'start-screen': 'chat',
  });
  await UserPreferences.setDefaultCharIdSetting('james');
});
afterAll(() => app.close());

const button = (name: string | RegExp) => app.page.getByRole('button', { name }).first();

async function say(text: string): Promise<void> {
  await app.page.getByPlaceholder('Type your message here').fill(text);
  await button('Send').click();
  await app.page.getByRole('log').getByText(text, { exact: true }).waitFor();
  await button('Stop').waitFor({ state: 'hidden' });
  await button('Copy message').waitFor();
}

/** Jobs in this state, as the device has stored them. */
const jobs = (state: string) => readdir(join(app.dataFolder, 'roots/documents/task-manager', state));

/** Texts of the messages that the character will send. */
async function scheduled(): Promise<string[]> {
  const { schedules } = JSON.parse(await readFile(join(app.dataFolder, 'state/notices.json'), 'utf8'));
  return schedules.map(({ notice }: { notice: { body: string } }) => notice.body);
}

it('who only opens the chat gets summaries and first messages, but none about what is over', async () => {
  const until = (check: () => Promise<void>) => vi.waitFor(check, { timeout: 60_000 });
  await app.openPage();
  for (const text of ['Bosun has a new ball.', 'He chases it.', 'All day long.']) await say(text);
  await until(async () => expect(await jobs('pending')).toHaveLength(2));
  await app.page.close();
  await until(async () => expect(await jobs('completed')).toHaveLength(2));

  await app.openPage();
  await until(async () => expect(await scheduled()).toHaveLength(1));
  await say('Bosun was run over today.');
  await until(async () => expect(await scheduled()).toEqual([]));
  // The summary is made again, with what was said last.
  await until(async () => expect(await jobs('pending')).toContain('ltm_convo_summary_1.json'));
  await app.page.close();
  await until(async () => expect(await jobs('completed')).toContain('ltm_convo_summary_1.json'));
  await app.openPage();
  await until(async () => expect(await jobs('completed')).toEqual([]));
  await app.page.close();
  await remote.connect();
  const database = await Database.getInstance();
  const [memory] = await database.MEMORY.getAllMemories();
  expect(memory?.summary).toContain('Bosun has a new ball.');
  expect(await database.findUnreadMessagesByCharacterId('james')).toEqual([]);
});
