import type { Locator } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { DEFAULT_INFERENCE_SETTINGS } from '../app/models/User.ts';
import { Database } from '../app/services/database/Database.ts';
import { connectPhone, type Phone } from '../phone/ports/phone.ts';
import { RunningApp } from './support/app.ts';
import { connectClient } from './support/client.ts';
import { OpenAiServer } from './support/openAiServer.ts';
import { tapTwice } from './support/tapTwice.ts';

const HOUR = 3_600_000;
let app: RunningApp;
let server: OpenAiServer;

beforeAll(async () => {
  server = await OpenAiServer.start();
  app = await RunningApp.withoutPage();
  await fill();
  await app.openPage();
});

afterAll(async () => {
  await app.close();
  await server.close();
});

beforeEach(async () => {
  await app.page.reload();
  await screen('WelcomeScreen').waitFor();
});

/** The data of a user after some time, in the app's format. */
async function fill(): Promise<void> {
  const { port, hash } = new URL(app.address);
  const client = await connectClient(Number(port), hash.slice(1));
  const call =
    (name: string) =>
    (...args: unknown[]) =>
      client.call(name, ...args);
  const database = { open: call('database.open'), execute: call('database.execute'), batch: call('database.batch') };
  connectPhone({ database } as unknown as Phone);
  const tables = new Database(await Database.initDB());
  const chats: [id: string, name: string, characterId: string, message: string][] = [
    ['one', 'Our garden', 'isabella', 'The tulips are open!'],
    ['two', 'Homework', 'james', 'Divide 72 by the rate.'],
  ];
  for (const [sessionId, name, characterId, message] of chats) {
    const timestamp = Date.now() - HOUR * (1 + chats.findIndex(([id]) => id === sessionId));
    await tables.insertOrUpdateChatHistoryGroup({
      sessionId,
      name,
      characterId,
      displayPrompt: null,
      overrideGreeting: null,
      overrideScene: null,
      created: timestamp,
      roleplayId: null,
      metaData: null,
    });
    await tables.insertChatHistory({ sessionId, timestamp, message, characterId });
  }
  await tables.insertUnreadMessage(Date.now() - HOUR / 2, 'Are you awake?', 'kip', null);
  await tables.insertQuickAction('Haiku', 'A haiku about: {{context}}', null, 'kip');
  const engine = { ...DEFAULT_INFERENCE_SETTINGS, type: 'openai', modelPath: server.chatEndpoint, apiModel: 'test' };
  await client.call('store.set', 'inference-settings', JSON.stringify(engine));
  client.close();
}

const screen = (route: string): Locator => app.page.getByTestId(route);
const button = (name: string | RegExp): Locator => app.page.getByRole('button', { name });
const rows = () => app.page.getByRole('button', { name: 'Details' });
const openHistory = () => button('Chat history').click();
const inputText = () => app.page.getByPlaceholder('Type your message here').inputValue();

async function historyIsOpen(isOpen: boolean): Promise<void> {
  await vi.waitFor(async () => {
    const drawer = await screen('HistoryDrawer').boundingBox();
    expect((drawer?.x ?? -1) > -1).toBe(isOpen);
  });
}

it('at a zoom of 200 % the buttons of a chat stay in its row', async () => {
  const { page } = app;
  const size = page.viewportSize() ?? { width: 0, height: 0 };
  await page.setViewportSize({ width: 206, height: 458 });
  await openHistory();
  await historyIsOpen(true);
  const row = page.getByRole('group', { name: 'Our garden' });
  const [whole, last] = [await row.boundingBox(), await row.getByRole('button', { name: 'Delete' }).boundingBox()];
  const bottom = (box: typeof whole) => (box ? box.y + box.height : Number.NaN);
  expect(bottom(last)).toBeLessThanOrEqual(bottom(whole));
  await page.setViewportSize(size);
});

it('lists chats and unread messages, finds one while typing, and opens it over the home screen', async () => {
  await openHistory();
  await historyIsOpen(true);
  await vi.waitFor(async () => expect(await rows().count()).toBe(3));
  await app.page.getByPlaceholder('Search Messages').fill('tulips');
  await vi.waitFor(async () => expect(await rows().count()).toBe(2));

  await button(/Our garden/).click();
  await historyIsOpen(false);
  await app.page.getByRole('heading', { name: 'Our garden' }).waitFor();
  await app.page.getByText('The tulips are open!').last().waitFor();
  await button('Back').last().click();
  await screen('ChatScreen').waitFor({ state: 'detached' });
  expect(await screen('WelcomeScreen').isVisible()).toBe(true);
});

it('a chat replaces the open one, and a new chat replaces all screens', async () => {
  await openHistory();
  await button(/Our garden/).click();
  await app.page.getByRole('heading', { name: 'Our garden' }).waitFor();
  await historyIsOpen(false);
  await pullHistory();
  await button(/Homework/).click();
  await app.page.getByRole('heading', { name: 'Homework' }).waitFor();
  await vi.waitFor(async () => expect(await screen('ChatScreen').count()).toBe(1));
  expect(await screen('WelcomeScreen').count()).toBe(1);

  await pullHistory();
  await button('KIP').first().click();
  await app.page.getByRole('heading', { name: 'KIP' }).waitFor();
  await screen('WelcomeScreen').waitFor({ state: 'detached' });
  await vi.waitFor(async () => expect(await screen('ChatScreen').count()).toBe(1));
});

it('returns to a chat that is open below another screen', async () => {
  await openHistory();
  await button(/Our garden/).click();
  await historyIsOpen(false);
  await app.page.getByPlaceholder('Type your message here').fill('Unsent');
  await app.control('openRoute', 'SettingsScreen');
  await screen('SettingsScreen').waitFor();
  await pullHistory();
  await button(/Our garden/).click();
  await screen('SettingsScreen').waitFor({ state: 'detached' });
  expect(await screen('ChatScreen').count()).toBe(1);
  expect(await inputText()).toBe('Unsent');
});

/** Swipes from the left edge. */
async function pullHistory(): Promise<void> {
  const browser = await app.page.context().newCDPSession(app.page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    browser.send('Input.dispatchTouchEvent', { type, touchPoints });
  // A busy page may miss the touch.
  await vi.waitFor(async () => {
    await touch('touchStart', { x: 20, y: 600 });
    for (let x = 50; x <= 290; x += 30) await touch('touchMove', { x, y: 600 });
    await touch('touchEnd');
    // It moves with an animation, which another touch would disturb.
    await app.page.waitForTimeout(400);
    expect((await screen('HistoryDrawer').boundingBox())?.x).toBeGreaterThan(-1);
  });
}

it('deletes a chat after a question', async () => {
  await openHistory();
  const homework = button(/Homework/);
  await homework.waitFor();
  await app.page.getByRole('button', { name: 'Delete', exact: true }).nth(2).click();
  await app.page.getByText('Are you sure you want to delete?').waitFor();
  await app.page.getByRole('button', { name: 'Delete', exact: true }).last().click();
  await homework.waitFor({ state: 'detached' });
  expect(await rows().count()).toBe(2);
});

it.each([
  ['Summarise this', 'Veyra', 'Once upon a time\n\nPlease summarise the text above concisely.'],
  ['Haiku', 'KIP', 'A haiku about: Once upon a time'],
])('prepares a chat about a shared text: %s', async (action, character, message) => {
  await app.control('shareText', 'Once upon a time');
  await button(action).click();
  await app.page.getByRole('heading', { name: character }).waitFor();
  await vi.waitFor(async () => expect(await inputText()).toBe(message));
});

it('opens the chat about a shared text over the chat that was open', async () => {
  await button('Veyra').first().click();
  await app.page.getByPlaceholder('Type your message here').fill('A thought of my own');
  await app.control('shareText', 'Once upon a time');
  // The second tap must not open another chat.
  await tapTwice(button('Haiku'));
  await app.page.getByRole('heading', { name: 'KIP' }).waitFor();
  await button('Back').last().click();
  await vi.waitFor(async () => expect(await inputText()).toBe('A thought of my own'));
  await button('Back').last().click();
  await screen('ChatScreen').waitFor({ state: 'detached' });
});
