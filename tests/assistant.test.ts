import { afterAll, beforeAll, expect, it } from 'vitest';
import { Database } from '../app/services/database/Database.ts';
import { phone } from '../phone/ports/phone.ts';
import type { RunningApp } from './support/app.ts';
import { startAppWithAgents } from './support/appWithAgents.ts';
import { OpenAiServer } from './support/openAiServer.ts';
import { RemotePhone } from './support/RemotePhone.ts';

let app: RunningApp;
let server: OpenAiServer;
let timerIsDue = 0;

beforeAll(async () => {
  server = await OpenAiServer.start();
  app = await startAppWithAgents(server);
  await button('Veyra').first().click();
  await app.page.getByPlaceholder('Type your message here').waitFor();
});
afterAll(async () => {
  await app.close();
  await server.close();
});

const button = (name: string) => app.page.getByRole('button', { name, exact: true });
const assistant = () => app.page.getByTestId('AssistantModule');
const field = () => assistant().getByPlaceholder('Ask Veyra');
const listens = () => assistant().getByText('Listening...').waitFor();

async function close(): Promise<void> {
  await app.page.keyboard.press('Escape');
  await assistant().waitFor({ state: 'detached' });
}

const chat = () => app.page.getByTestId('ChatScreen').getByRole('log');

/** The app is locked again. */
const endTrust = () =>
  app.page.evaluate(() => {
    const now = Date.now;
    Date.now = () => now() + 11_000;
  });

async function open(): Promise<void> {
  await app.control('openAssistant');
  await assistant().getByRole('textbox').waitFor();
}

async function ask(text: string, answer: string): Promise<void> {
  server.willAnswer(answer);
  await field().fill(text);
  await field().press('Enter');
  await assistant().getByRole('log').getByText(answer, { exact: true }).waitFor();
}

it('answers over a chat during a reply, which is complete afterwards', async () => {
  server.willAnswer({ pieces: Array.from({ length: 40 }, (_, index) => `Word${index} `), pauseMs: 50 });
  await app.page.getByPlaceholder('Type your message here').fill('Tell me a story');
  await button('Send').click();
  await chat().getByText('Word2').first().waitFor();

  await open();
  await ask('How do I get to Burano?', 'Take line 12.');
  await close();
  await chat().getByText('Word39').first().waitFor();
  expect(await chat().getByText('Take line 12.').count()).toBe(0);
});

it('opens with a keyboard shortcut, and keeps an unsent question', async () => {
  await app.page.keyboard.press('F2');
  await field().fill('Half a question');
  await app.page.keyboard.press('F2');
  // Otherwise it would appear within a moment.
  await app.page.waitForTimeout(300);
  expect(await field().inputValue()).toBe('Half a question');
  await close();
  expect(await app.page.getByPlaceholder('Type your message here').inputValue()).toBe('');
  await app.page.keyboard.press('F2');
  await expect.poll(() => field().inputValue()).toBe('Half a question');
  await field().fill('');
  await close();
});

it('sets a timer on request', async () => {
  await open();
  await listens();
  timerIsDue = Date.now() + 5 * 60_000;
  await app.control('say', 'Set a timer for five minutes');
  await assistant().getByRole('log').getByText('Set a timer for five minutes', { exact: true }).waitFor();
  await listens();
  await close();
});

it('asks about a picture that was shared without a text', async () => {
  await open();
  await assistant().getByRole('button', { name: 'Chat actions' }).click();
  const choosing = app.page.waitForEvent('filechooser');
  await button('Image').click();
  await (await choosing).setFiles('app/assets/profile.jpg');
  await button('Use').click();
  await button('Remove picture').waitFor();
  // The sheet has closed.
  await button('Image').waitFor({ state: 'detached' });
  await field().press('Enter');
  await assistant()
    .getByRole('log')
    .getByText(/^What.s in this image\?$/)
    .waitFor();
  await listens();
  await close();
});

it('all its chats are in the list, and there is one timer', async () => {
  await app.page.close();
  await new RemotePhone(app).connect();
  const database = await Database.getInstance();
  expect(await database.getChatHistoryGroups()).toHaveLength(4);
  const [timer, ...others] = await phone.notices.scheduled();
  expect([timer?.notice.title, others]).toEqual(['Timer set by Veyra', []]);
  expect(Math.abs((timer?.at ?? 0) - timerIsDue)).toBeLessThan(5000);
});

it("uses the app lock, and the screens below stay open if it isn't unlocked", async () => {
  await phone.store.set('lock-app-biometric', 'true');
  await app.control('biometrics', 'success');
  const page = await app.openPage();
  const home = page.getByTestId('WelcomeScreen');
  await home.waitFor();
  await app.control('openAssistant');
  await field().waitFor();
  await close();
  await app.control('biometrics', 'cancelled');
  await endTrust();
  await app.control('openAssistant');
  await page.waitForTimeout(500);
  expect([await assistant().count(), await home.isVisible()]).toEqual([0, true]);
});

it('lies under the lock while that asks, and is then as before', async () => {
  const { page } = app;
  await app.control('biometrics', 'success');
  await app.control('openAssistant');
  await field().fill('Half a question');
  await endTrust();
  await page.evaluate(() => {
    const { biometrics } = veyraPhone;
    const { authenticate } = biometrics;
    biometrics.authenticate = () => new Promise((pass) => addEventListener('pass', () => pass(), { once: true }));
    addEventListener('pass', () => Object.assign(biometrics, { authenticate }), { once: true });
  });
  await app.control('appState', 'background');
  await app.control('appState', 'active');
  const lock = page.getByText('Veyra is locked');
  await lock.waitFor();
  await page.keyboard.type(' for nobody');
  await page.keyboard.press('Escape');
  const usable = () => page.evaluate(() => [...document.body.children].filter((part) => !(part as HTMLElement).inert));
  expect(await usable()).toHaveLength(1);
  await page.evaluate(() => dispatchEvent(new Event('pass')));
  await lock.waitFor({ state: 'detached' });
  expect(await field().inputValue()).toBe('Half a question');
  await field().fill('');
  await close();
});

it('keeps the line breaks of a shared text, and goes on with its reply while the app is locked', async () => {
  await app.control('biometrics', 'success');
  await app.control('openAssistant', 'One\ntwo');
  await expect.poll(() => field().inputValue()).toBe('One\ntwo');
  server.willAnswer({ pieces: Array.from({ length: 30 }, (_, index) => `Part${index} `), pauseMs: 50 });
  await field().press('Enter');
  await assistant().getByText('Part2').first().waitFor();
  await field().fill('Half a question');
  await app.control('biometrics', 'cancelled');
  await endTrust();
  await app.control('appState', 'background');
  await app.control('appState', 'active');
  await button('Unlock').waitFor();
  expect(await field().evaluate((element) => Boolean(element.closest('[inert]')))).toBe(true);

  await app.control('biometrics', 'success');
  await button('Unlock').click();
  await assistant().getByText('Part29').first().waitFor();
  expect(await field().inputValue()).toBe('Half a question');
});
