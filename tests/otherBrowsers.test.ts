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
  client.close();
  await app.openPage();
  await app.page.addInitScript(lackWhatOthersLack);
});

afterAll(async () => {
  await app.close();
  await server.close();
});

beforeEach(async () => {
  await app.page.reload();
  await button(/Tap to chat/).click();
  await field().waitFor();
});

const button = (name: string | RegExp) => app.page.getByRole('button', { name });
const field = () => app.page.getByPlaceholder('Type your message here');
const messages = () => app.page.getByRole('log');
/** The engine is ready. */
const canSend = () => button('Send').click({ trial: true });

/** Firefox and Safari support only one of them. */
function lackWhatOthersLack(): void {
  const supports = CSS.supports.bind(CSS);
  CSS.supports = (name: string, value?: string) =>
    !/overflow-anchor|field-sizing/.test(name) && supports(name, value ?? '');
  addEventListener('DOMContentLoaded', () => {
    const style = '* { overflow-anchor: none !important; field-sizing: fixed !important }';
    document.head.appendChild(document.createElement('style')).textContent = style;
  });
}

it('the visible text stays in place while the reply grows', async () => {
  const lines = Array.from({ length: 400 }, (_, index) => `Line ${index}.\n\n`);
  server.willAnswer({ pieces: lines, pauseMs: 10 });
  await field().fill('Everything, please');
  await button('Send').click();
  await messages().getByText('Line 60.').waitFor();
  await app.page.mouse.move(200, 400);
  await app.page.mouse.wheel(0, -900);
  await app.page.waitForTimeout(300);
  const top = async () => (await messages().getByText('Line 30.').boundingBox())?.y ?? 0;
  const [place, length] = [await top(), (await messages().innerText()).length];
  await app.page.waitForTimeout(700);
  expect((await messages().innerText()).length).toBeGreaterThan(length + 200);
  expect(Math.abs((await top()) - place)).toBeLessThan(2);
  await button('Stop').click();
  await button('Copy message').first().waitFor();
});

it('the message field is as high as its text', async () => {
  const height = async () => (await field().boundingBox())?.height ?? 0;
  const line = await height();
  await field().fill('One\nTwo\nThree\nFour');
  expect(await height()).toBeGreaterThan(2.5 * line);
  await field().fill('');
  expect(await height()).toBe(line);
});

it('text that is typed after a click on "Send" is in the message field', async () => {
  await field().fill('Hello');
  await canSend();
  await button('Send').hover();
  await app.page.mouse.down();
  expect(await field().evaluate((element) => element === document.activeElement)).toBe(true);
  await app.page.mouse.up();
  await expect.poll(() => field().inputValue()).toBe('');
});

it("keys of an input method don't send a message or close a dialog", async () => {
  const take = (key: string) =>
    app.page.evaluate((name) => {
      const event = { key: name, keyCode: 229, bubbles: true, cancelable: true };
      document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', event));
    }, key);
  await field().fill('にほん');
  await canSend();
  await take('Enter');
  await button('Chat actions').click();
  await take('Escape');
  await app.page.waitForTimeout(500);
  expect(await app.page.getByRole('dialog').count()).toBe(1);
  await app.page.keyboard.press('Escape');
  await app.page.getByRole('dialog').waitFor({ state: 'detached' });
  expect(await field().inputValue()).toBe('にほん');
  await field().press('Enter');
  await messages().getByText('You said: にほん').waitFor();
});

it('headers are below a notch', async () => {
  const browser = await app.page.context().newCDPSession(app.page);
  await browser.send('Emulation.setSafeAreaInsetsOverride', { insets: { top: 47 } });
  const top = async (name: string) => (await button(name).last().boundingBox())?.y;
  await expect.poll(() => top('Rename')).toBeGreaterThan(47);
  await app.control('openRoute', 'SettingsScreen');
  await expect.poll(() => top('Back')).toBeGreaterThan(47);
});
