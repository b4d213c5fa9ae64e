import { spawn } from 'node:child_process';
import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { RunningApp } from './support/app.ts';
import { localServer } from './support/localServer.ts';

const MODEL = { 'inference-settings': JSON.stringify({ type: 'local', modelPath: '/documents/models/m.gguf' }) };

let app: RunningApp;

afterEach(() => app.close());

const hasPhone = (page: Page) => page.waitForFunction(() => 'veyraPhone' in globalThis);
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/** Starts with these stored settings. */
async function openWith(settings: Record<string, string>, biometrics?: string): Promise<Page> {
  app = await RunningApp.start();
  // This comes first, because without biometrics the app would disable its lock.
  if (biometrics) await app.control('biometrics', biometrics);
  await hasPhone(app.page);
  await app.page.evaluate((texts) => veyraPhone.store.setMany(texts), settings);
  await app.page.reload();
  await hasPhone(app.page);
  return app.page;
}

it("other sites can't control the device, or share a text without the user's consent", async () => {
  const page = await openWith(MODEL);
  const { origin } = new URL(app.address);
  const text = 'Ein langer Text. '.repeat(3000);
  const foreign = await localServer((_request, response) => {
    response.setHeader('Content-Type', 'text/html');
    response.end(`<form method="post" action="${origin}/share"><textarea name="shared-text">${text}</textarea></form>`);
  });
  await page.evaluate(() => navigator.serviceWorker.ready);
  const other = await page.context().newPage();
  await other.goto(foreign.url);
  await other.evaluate(() => document.forms[0]?.submit());
  await other.getByText('Another page opened Veyra').waitFor();
  await other.evaluate(() => location.reload());
  await other.getByText('Another page opened Veyra').waitFor();
  expect(await page.evaluate(() => veyraPhone.store.get('none'))).toBeNull();
  expect(await page.getByText('Ein langer Text.').count()).toBe(0);

  await button(other, 'Continue').click();
  await other.getByText('Ein langer Text.').first().waitFor();
  await page.getByText('Veyra is open in another window').waitFor();
});

it('keeps its key if an address contains a wrong one', async () => {
  const first = await openWith({});
  const page = await first.context().newPage();
  await page.goto(`${new URL(app.address).origin}/#${'A'.repeat(32)}`);
  await hasPhone(page);
  expect(await page.evaluate(() => [localStorage.getItem('veyra-token'), location.hash])).toEqual([
    new URL(app.address).hash.slice(1),
    '',
  ]);
});

it("doesn't send its key to another program on the port, and reconnects to the device", async () => {
  const page = await openWith({});
  const { port, hash } = new URL(app.address);
  await app.killDevice();
  const heard: string[] = [];
  const thief = createServer((request, response) => {
    heard.push(`${request.url} ${JSON.stringify(request.rawHeaders)}`);
    response.end('welcome');
  }).on('upgrade', (request, socket) => {
    heard.push(JSON.stringify(request.rawHeaders));
    socket.destroy();
  });
  await new Promise<void>((resolve) => thief.listen(Number(port), '127.0.0.1', resolve));
  await page.getByText('This page has no key').waitFor();
  expect(heard.length).toBeGreaterThan(0);
  expect(heard.join('\n')).not.toContain(hash.slice(1));

  thief.closeAllConnections();
  await new Promise((resolve) => thief.close(resolve));
  await app.startDevice();
  await page.getByText('This page has no key').waitFor({ state: 'detached' });
  await vi.waitFor(async () => expect(await page.evaluate(() => veyraPhone.store.get('none'))).toBeNull());
});

it('opens the browser with a key that works once, not with the token', async () => {
  app = await RunningApp.start();
  const folder = await mkdtemp(join(tmpdir(), 'veyra-bin-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  await writeFile(join(folder, 'xdg-open'), `#!/bin/sh\necho "$1" > ${folder}/opened\n`);
  await chmod(join(folder, 'xdg-open'), 0o755);
  const PATH = `${folder}${delimiter}${process.env.PATH}`;
  spawn(process.execPath, ['dist/device/main.js', '--data', app.dataFolder], { env: { ...process.env, PATH } });
  const opened = await vi.waitFor(async () => {
    const address = (await readFile(join(folder, 'opened'), 'utf8')).trim();
    expect(address).toContain('http');
    return address;
  });
  expect(opened).not.toContain(new URL(app.address).hash.slice(1));

  const browser = app.page.context().browser();
  const viewport = app.page.viewportSize();
  const [first, second] = [await browser?.newPage({ viewport }), await browser?.newPage({ viewport })] as Page[];
  await first?.goto(opened);
  await hasPhone(first as Page);
  await second?.goto(opened);
  await second?.getByText('This page has no key').waitFor();
});

it('while locked, only shows that there is a message; its text is visible after unlocking', async () => {
  const page = await openWith({ ...MODEL, 'lock-app-biometric': 'true' }, 'cancelled');
  await page.getByText('Veyra is locked').waitFor();
  await page.evaluate(() =>
    veyraPhone.notices.show({ title: 'Isabella', body: 'I miss you', channelId: 'veyra-chats' }),
  );
  await page.getByText('You have a new message.').waitFor();
  expect(await page.getByText(/Isabella|miss you/).count()).toBe(0);

  await app.control('biometrics', 'success');
  await app.control('appState', 'background');
  await app.control('appState', 'active');
  await page.getByText('I miss you').waitFor();
});

/** The user comes back to a page that has been hidden for long. */
async function comeBack(page: Page): Promise<void> {
  await page.evaluate(() => {
    const now = Date.now;
    Date.now = () => now() + 11_000;
  });
  await app.control('appState', 'background');
  await app.control('appState', 'active');
  await page.getByText('Veyra is locked').waitFor();
}

it('after a failed check the lock leads back to the open chat, where the draft is', async () => {
  const page = await openWith({ ...MODEL, 'lock-app-biometric': 'true' }, 'success');
  await page.getByText('Tap to chat').click();
  const field = page.getByPlaceholder('Type your message here');
  await field.fill('Half a sentence');
  await app.control('biometrics', 'cancelled');
  await comeBack(page);
  await button(page, 'Unlock').waitFor();
  expect(await page.getByTestId('ChatScreen').count()).toBe(0);
  await app.control('biometrics', 'success');
  await button(page, 'Unlock').click();
  await expect.poll(() => field.inputValue()).toBe('Half a sentence');
});

it('after a failed check the lock also leads back to a screen on top of one from the history', async () => {
  const page = await openWith({ ...MODEL, 'lock-app-biometric': 'true' }, 'success');
  await button(page, 'Chat history').click();
  await page.getByTestId('HistoryDrawer').getByRole('button', { name: 'Settings' }).click();
  await button(page, 'Edit Profile').click();
  await page.getByTestId('ProfileScreen').waitFor();
  await app.control('biometrics', 'cancelled');
  await comeBack(page);
  await app.control('biometrics', 'success');
  await button(page, 'Unlock').click();
  await page.getByTestId('ProfileScreen').waitFor();
  await page.goBack();
  await page.getByTestId('ProfileScreen').waitFor({ state: 'detached' });
  expect(await page.getByTestId('SettingsScreen').isVisible()).toBe(true);
});

it('after a failed check nobody can answer a question, but stop an alarm', async () => {
  const page = await openWith({ ...MODEL, 'lock-app-biometric': 'true' }, 'success');
  await page.getByTestId('WelcomeScreen').waitFor();
  await page.evaluate(() => {
    const ask = async (title: string, style?: 'cancel') => {
      const answer = await veyraPhone.alerts.show(title, '', [{ text: 'Cancel', style }, { text: 'Delete' }]);
      await veyraPhone.store.set(title, String(answer));
    };
    // The lock cancels this one, because its screen is gone.
    void ask('Delete the letters?', 'cancel');
    void ask('Delete the pictures?');
  });
  const answerTo = (title: string) => page.evaluate((key) => veyraPhone.store.get(key), title);
  const canPress = (name: string) =>
    button(page, name)
      .click({ trial: true, timeout: 2000 })
      .then(
        () => true,
        () => false,
      );
  expect(await canPress('Delete')).toBe(true);
  await app.control('biometrics', 'cancelled');
  await comeBack(page);
  await button(page, 'Unlock').waitFor();
  expect(await canPress('Delete')).toBe(false);
  await page.keyboard.press('Enter');
  await page.evaluate(() => veyraPhone.notices.show({ title: 'Pills', channelId: 'alarms', category: 'alarm' }));
  await button(page, 'Stop').click();
  await button(page, 'Stop').waitFor({ state: 'detached' });
  expect([await answerTo('Delete the letters?'), await answerTo('Delete the pictures?')]).toEqual(['0', null]);

  await app.control('biometrics', 'success');
  await button(page, 'Unlock').click();
  await button(page, 'Delete').click();
  await expect.poll(() => answerTo('Delete the pictures?')).toBe('1');
});

it('another window can take over while the lock asks, and give back', async () => {
  const page = await openWith({ ...MODEL, 'lock-app-biometric': 'true' }, 'success');
  await page.getByTestId('WelcomeScreen').waitFor();
  await page.evaluate(() => Object.assign(veyraPhone.biometrics, { authenticate: () => new Promise(() => {}) }));
  await comeBack(page);
  await hasPhone(await app.openPage());
  await button(page, 'Use It Here').click();
  await page.getByTestId('WelcomeScreen').waitFor();
});

it('saves the latest text of a window before another one replaces it', async () => {
  const page = await openWith(MODEL);
  await page.evaluate(() => {
    veyraPhone.appState.on('change', async (state) => {
      if (state !== 'background') return;
      await veyraPhone.store.get('draft');
      await veyraPhone.store.set('draft', 'the last word');
    });
  });
  const next = await app.openPage();
  await hasPhone(next);
  expect(await next.evaluate(() => veyraPhone.store.get('draft'))).toBe('the last word');
});
