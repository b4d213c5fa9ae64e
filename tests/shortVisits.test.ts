/*
 * Lets a user chat briefly on three days and checks on a fourth visit that the app remembers the
 * first. The clock isn't changed: `passADay` moves the stored times back and starts the device
 * again. Page and remote phone take turns, so direct calls are made only before the first page is
 * opened or after the last one is closed or replaced.
 */
import { access, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { DEFAULT_INFERENCE_SETTINGS } from '../app/models/User.ts';
import { Database } from '../app/services/database/Database.ts';
import { UserSettingsService } from '../app/services/settings/UserSettingsService.ts';
import { phone } from '../phone/ports/phone.ts';
import { RunningApp } from './support/app.ts';
import { installMemoryModels } from './support/memoryModels.ts';
import { OpenAiServer } from './support/openAiServer.ts';
import { RemotePhone } from './support/RemotePhone.ts';

const DAY = 24 * 3_600_000;

let app: RunningApp;
let server: OpenAiServer;
/** Calls the device while no page is open. */
let remote: RemotePhone;

beforeAll(async () => {
  server = await OpenAiServer.start();
  app = await RunningApp.withoutPage();
  remote = new RemotePhone(app);
  await remote.connect();
  // Each list has a word from one of the three visits below. The final question shares "wedding"
  // with the first.
  await installMemoryModels([['wedding'], ['garden'], ['piano']]);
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

/**
 * The answer is queued before the text is sent, so that the server has it when the request comes.
 * The copy button then shows that the reply is complete.
 */
async function say(text: string, answer: string): Promise<void> {
  server.willAnswer(answer);
  await field().fill(text);
  await button('Send').click();
  await app.page.getByRole('log').getByText(answer, { exact: true }).waitFor();
  await button('Copy message').waitFor();
}

/** The turn with the newest message that the engine has received. */
const received = (): string => server.requests.at(-1)?.body.messages.at(-1).content;

/** Stored when the background tasks have finished. */
const lastFetch = () => join(app.dataFolder, 'state/fetch.json');

/** The app was closed until the next evening. */
async function passADay(): Promise<void> {
  // The page has to go first, because the remote phone can't use the device beside it.
  await app.page.close();
  await remote.connect();
  const times = {
    ChatHistory: ['Timestamp'],
    Memories: ['MinTimestamp', 'MaxTimestamp'],
    CollectedChats: ['CollectedUntil'],
  };
  // Moves each time back by 86,400,000 ms. Start and end of a memory shift together, so its
  // duration stays the same.
  for (const [table, columns] of Object.entries(times))
    for (const column of columns) await phone.database.execute(`UPDATE ${table} SET ${column} = ${column} - ?`, [DAY]);
  await remote.kill();
  // Removed while the device is stopped, so that a file found later can only come from the next
  // start.
  await rm(lastFetch(), { force: true });
  await app.startDevice();
}

it('characters have memories after short visits with only chats', async () => {
  // Uses the connection from `beforeAll`, so this must happen before the first visit opens a page.
  // The defaults stand in if no engine is stored.
  const [local = DEFAULT_INFERENCE_SETTINGS] = await UserSettingsService.getInferenceSettings();
  const engine = { ...local, type: 'openai', modelPath: server.chatEndpoint, apiModel: 'test' } as const;
  await UserSettingsService.saveInferenceSettings(engine);
  const visit = async () => {
    await app.openPage();
    await button(/^Veyra$/).waitFor();
    // `access` fails until the file exists, and `waitFor` tries again. The chat thus begins after
    // the background tasks have dealt with the earlier days.
    await vi.waitFor(() => access(lastFetch()));
    await button(/^Veyra$/).click();
    await field().waitFor();
  };
  const visits = [
    ['I want to tell a story at the wedding.', 'How we lost the ring in the lake.', 'Everybody laughed.'],
    ['The garden is dry.', 'I watered it twice.', 'The roses thank me.'],
    ['I play the piano.', 'Mostly in the evening.', 'The neighbours listen.'],
  ];
  for (const texts of visits) {
    await visit();
    for (const [index, text] of texts.entries()) await say(text, `I see, ${index}.`);
    await passADay();
  }
  await visit();
  await say('Which story did I want to tell at the wedding?', 'That of the ring.');
  // The question mentions only the wedding, so the sentence about the lake must have been added
  // from a memory.
  expect(received()).toContain('How we lost the ring in the lake.');
  await remote.connect();
  const memories = (await (await Database.getInstance()).MEMORY.getAllMemories()).slice(0, 2);
  // Fewer than two memories fail as well, since the list must have exactly two entries after the
  // cut.
  expect(memories.map(({ summary }) => summary)).toEqual([expect.stringContaining('ring'), expect.any(String)]);
});
