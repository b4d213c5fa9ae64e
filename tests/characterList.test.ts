import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { DEFAULT_INFERENCE_SETTINGS } from '../app/models/User.ts';
import { Database } from '../app/services/database/Database.ts';
import { connectPhone, type Phone } from '../phone/ports/phone.ts';
import { RunningApp } from './support/app.ts';
import { connectClient } from './support/client.ts';
import { OpenAiServer } from './support/openAiServer.ts';

declare const veyraPhone: Phone;

const CARD = {
  name: 'Odile Marsh',
  description: '{{char}} is the skipper of the last ferry.',
  personality: '',
  scenario: '',
  tags: ['sea'],
  alternate_greetings: ['Mind the step.', 'Fog again. Good.'],
};

let app: RunningApp;
let server: OpenAiServer;

beforeAll(async () => {
  server = await OpenAiServer.start();
  app = await RunningApp.withoutPage();
  const { port, hash } = new URL(app.address);
  const client = await connectClient(Number(port), hash.slice(1));
  const call =
    (name: string) =>
    (...args: unknown[]) =>
      client.call(name, ...args);
  const database = { open: call('database.open'), execute: call('database.execute'), batch: call('database.batch') };
  connectPhone({ database } as unknown as Phone);
  await Database.initDB();
  const card = JSON.stringify({ spec: 'chara_card_v2', data: CARD });
  await database.execute('INSERT INTO UserCharacterV2 (TavernCharacterCard) VALUES (?)', [card]);
  const engine = { ...DEFAULT_INFERENCE_SETTINGS, type: 'openai', modelPath: server.chatEndpoint, apiModel: 'test' };
  await client.call('store.set', 'inference-settings', JSON.stringify(engine));
  await client.call('store.set', 'start-screen', 'characters');
  client.close();
  await app.openPage();
});

afterAll(async () => {
  await app.close();
  await server.close();
});

const list = () => app.page.getByTestId('CharacterSelectionScreen');
const card = (name: string | RegExp) => list().getByRole('button', { name, exact: true });
const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true });

async function drag(name: string, onto: string): Promise<void> {
  const [from, to] = await Promise.all([card(name).boundingBox(), card(onto).boundingBox()]);
  if (!from || !to) throw new Error('A card is out of sight');
  const { mouse } = app.page;
  await mouse.move(from.x + from.width / 2, from.y + from.height / 2);
  await mouse.down();
  await mouse.move(to.x + to.width / 2, to.y + to.height / 2, { steps: 10 });
  await mouse.up();
}

it('dropping a card onto another one creates a folder, which is stored', async () => {
  await card('KIP').waitFor();
  await drag('KIP', 'Davuz');
  const folder = card(/^\d{4}-\d\d-\d\d_/);
  await folder.waitFor();
  const order = () => app.page.evaluate(() => veyraPhone.store.get('character-order-settings'));
  await vi.waitFor(async () => expect(await order()).toContain('/'));
  await app.killDevice();
  await app.startDevice();
  await app.page.goto('about:blank');
  await app.page.goto(app.address);
  await folder.click();
  const inside = app.page.getByRole('dialog');
  await inside.getByRole('button', { name: 'KIP' }).waitFor();
  await inside.getByRole('button', { name: 'Dissolve' }).click();
  await app.page
    .getByRole('dialog', { name: /^Dissolve/ })
    .getByRole('button', { name: 'Dissolve' })
    .click();
  await card('KIP').waitFor();

  await button('Sort and filter').click();
  await button('name').click();
  await button('Close').click();
  await drag('Davuz', 'Akiko Fujimoto');
  await app.page.getByText('Re-ordering disabled').waitFor();
  await button('OK').click();
  expect(await folder.count()).toBe(0);
});

it('a character can be opened, copied and deleted', async () => {
  await list().getByPlaceholder('Search').fill('odile');
  await card('Veyra').waitFor({ state: 'detached' });
  await card('Odile Marsh').click();
  await app.page.getByText('Odile Marsh is the skipper of the last ferry.').last().waitFor();
  await app.page.getByRole('radio', { name: 'Fog again. Good.' }).click();
  await button('New Chat').click();
  const chat = app.page.getByTestId('ChatScreen');
  await chat.getByText('Fog again. Good.').waitFor();
  await chat.getByRole('button', { name: 'Back' }).click();

  await card('Odile Marsh').click();
  await button('Copy').click();
  await app.page.getByTestId('CreateCharacterScreen').waitFor();
  await app.page.goBack();
  await vi.waitFor(async () => expect(await card('Odile Marsh').count()).toBe(2));
  await card('Odile Marsh').first().click();
  await button('Delete').click();
  await app.page.getByText('This action cannot be undone.').waitFor();
  await button('Delete').last().click();
  await vi.waitFor(async () => expect(await card('Odile Marsh').count()).toBe(1));
});
