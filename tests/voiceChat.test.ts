import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { DEFAULT_INFERENCE_SETTINGS } from '../app/models/User.ts';
import { RunningApp } from './support/app.ts';
import { connectClient } from './support/client.ts';
import { OpenAiServer } from './support/openAiServer.ts';

let app: RunningApp;
let server: OpenAiServer;

beforeAll(async () => {
  server = await OpenAiServer.start();
  app = await RunningApp.withoutPage();
  const { port, hash } = new URL(app.address);
  const client = await connectClient(Number(port), hash.slice(1));
  const engine = { ...DEFAULT_INFERENCE_SETTINGS, type: 'openai', modelPath: server.chatEndpoint, apiModel: 'test' };
  await client.call('store.set', 'inference-settings', JSON.stringify(engine));
  await client.call('store.set', 'start-screen', 'history');
  client.close();
  await app.openPage();
});

afterAll(async () => {
  await app.close();
  await server.close();
});

// A new chat listens in the usual way, whatever the last one did.
beforeEach(async () => {
  await app.page.reload();
  await button('Veyra').first().click();
  await button('Voice chat').waitFor();
});

const button = (name: string) => app.page.getByRole('button', { name, exact: true });
const messages = () => app.page.getByRole('log');
/** Screen readers get the finished reply too. */
const hear = (text: string) => messages().getByText(text, { exact: true }).waitFor();

async function say(text: string): Promise<void> {
  await app.page.getByText('Listening...').waitFor();
  await app.control('say', text);
}

it('a hands-free conversation continues by itself, also after an interruption', async () => {
  await button('Voice chat').click();
  await say('One');
  await hear('You said: One');

  server.willAnswer({ pieces: Array.from({ length: 200 }, (_, index) => `Sentence ${index}. `), pauseMs: 50 });
  await say('Talk');
  await messages().getByText('Sentence 5.').first().waitFor();
  await button('Pause').click();
  await app.page.getByText('Voice chat paused').waitFor();
  // Otherwise it would be the second tap of a double tap.
  await app.page.waitForTimeout(400);
  await button('Resume').click();

  await say('Two');
  await hear('You said: Two');
  await app.page.getByText('Listening...').waitFor();
  await button('Pause').click();
  await button('Stop Voice Chatting').click();
  await app.page.getByPlaceholder('Type your message here').waitFor();
  const said = ['One', 'You said: One', 'Talk', 'Two', 'You said: Two'];
  for (const text of said) expect(await messages().getByText(text, { exact: true }).count()).toBe(1);
});

it('a button to hold replaces the message field', async () => {
  const { page } = app;
  await button('Chat actions').click();
  await button('Push to Talk').click();
  await button('Push to talk; release to send').hover();
  await page.mouse.down();
  await say('Three');
  // It keeps listening while the button is held.
  await say('and four');
  await page.mouse.up();
  await hear('You said: Three and four');
});
