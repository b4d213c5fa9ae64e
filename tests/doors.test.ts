/*
 * Checks who can reach the device and what a locked app still reveals. The first tests approach it
 * from a foreign site, with a wrong key, from another program on its port and with a used key; the
 * next ones lock the app and look for its content by sight, keyboard, accessibility tree and
 * print; the last ones let two windows take turns. Most tests begin with `openWith`, which stores
 * settings and reloads the page, and then change the biometrics or the app state through
 * `app.control`. Each test has its own app.
 */
import { spawn } from 'node:child_process';
import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import type { Page } from 'playwright-core';
import { extractText } from 'unpdf';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import { RunningApp } from './support/app.ts';
import { localServer } from './support/localServer.ts';

/**
 * With this engine stored, the app starts on the welcome screen; the test that leaves it out waits
 * for the splash screen instead.
 */
const MODEL = { 'inference-settings': JSON.stringify({ type: 'local', modelPath: '/documents/models/m.gguf' }) };

let app: RunningApp;

afterEach(() => app.close());

/**
 * The tests call the device through this global of the page, so they must wait for it after every
 * load.
 */
const hasPhone = (page: Page) => page.waitForFunction(() => 'veyraPhone' in globalThis);
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/** Starts with these stored settings. */
async function openWith(settings: Record<string, string>, biometrics?: string): Promise<Page> {
  app = await RunningApp.start();
  // This comes first, because without biometrics the app would disable its lock.
  if (biometrics) await app.control('biometrics', biometrics);
  await hasPhone(app.page);
  await app.page.evaluate((texts) => veyraPhone.store.setMany(texts), settings);
  // The app started before these settings existed, so it has to start again to use them.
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
  // Loading the page again doesn't count as consent, so the question must still be there.
  await other.evaluate(() => location.reload());
  await other.getByText('Another page opened Veyra').waitFor();
  // The first window still gets an answer, so the device has not changed hands before the user
  // agrees. After `Continue` below, the new window takes it and the first one says so.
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
  // Pages of one origin share this storage, so a wrong key saved here would also lock out the
  // first page. The empty hash shows that the key was removed from the address bar.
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
  // Takes the port that the killed device has left and writes down the address and headers of all
  // that the page sends there, including its attempts to open a socket.
  const thief = createServer((request, response) => {
    heard.push(`${request.url} ${JSON.stringify(request.rawHeaders)}`);
    response.end('welcome');
  }).on('upgrade', (request, socket) => {
    heard.push(JSON.stringify(request.rawHeaders));
    socket.destroy();
  });
  await new Promise<void>((resolve) => thief.listen(Number(port), '127.0.0.1', resolve));
  await page.getByText('This page has no key').waitFor();
  // Without any request, the next check would pass without proving anything.
  expect(heard.length).toBeGreaterThan(0);
  expect(heard.join('\n')).not.toContain(hash.slice(1));

  // `close` waits for open connections, and the device can't have the port back before it is done.
  thief.closeAllConnections();
  await new Promise((resolve) => thief.close(resolve));
  await app.startDevice();
  await page.getByText('This page has no key').waitFor({ state: 'detached' });
  // Tried repeatedly, because a call may still fail while the connection is being restored.
  await vi.waitFor(async () => expect(await page.evaluate(() => veyraPhone.store.get('none'))).toBeNull());
});

it('opens the browser with a key that works once, not with the token', async () => {
  app = await RunningApp.start();
  const folder = await mkdtemp(join(tmpdir(), 'veyra-bin-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  // Stands in front of the system's own `xdg-open` in PATH and writes the address to a file
  // instead of opening a browser.
  await writeFile(join(folder, 'xdg-open'), `#!/bin/sh\necho "$1" > ${folder}/opened\n`);
  await chmod(join(folder, 'xdg-open'), 0o755);
  const PATH = `${folder}${delimiter}${process.env.PATH}`;
  // A second start with the data folder of the running app.
  spawn(process.execPath, ['dist/device/main.js', '--data', app.dataFolder], { env: { ...process.env, PATH } });
  const opened = await vi.waitFor(async () => {
    const address = (await readFile(join(folder, 'opened'), 'utf8')).trim();
    // The shell creates the file before `echo` fills it, so a read can find it empty. This check
    // then fails and `waitFor` reads again.
    expect(address).toContain('http');
    return address;
  });
  expect(opened).not.toContain(new URL(app.address).hash.slice(1));

  const browser = app.page.context().browser();
  const viewport = app.page.viewportSize();
  // `newPage` of a browser gives each page its own storage, so neither knows the token and both
  // depend on the key in the address. The first visit uses it up, and the second is turned away.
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
  // Coming back from the background makes the app check again, this time with success.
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

/** What a screen reader gets. */
async function readableText(page: Page): Promise<string> {
  const browser = await page.context().newCDPSession(page);
  const { nodes } = await browser.send('Accessibility.getFullAXTree');
  // The value is included because text typed into a field is its value, not its name. Ignored
  // nodes are left out, as a screen reader doesn't get them either.
  return nodes.map(({ ignored, name, value }) => (ignored ? '' : `${name?.value} ${value?.value}`)).join('\n');
}

/** What can be copied from a page that was printed to a file. */
async function printedText(page: Page): Promise<string> {
  const { text } = await extractText(new Uint8Array(await page.pdf()), { mergePages: true });
  return text;
}

it('after a failed check the screens are out of reach, and after the next one as they were', async () => {
  const page = await openWith({ 'lock-app-biometric': 'true' }, 'success');
  await page.getByTestId('SplashScreen').waitFor();
  await app.control('openRoute', 'InferenceSettingsScreen');
  await page.getByRole('button', { name: 'Add Persona' }).click();
  const field = page.getByLabel('Persona', { exact: true });
  await field.fill('Half a sentence');
  await app.control('biometrics', 'cancelled');
  await comeBack(page);
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('Unlock');
  // None of this may reach the screen behind the lock. The field is compared after unlocking, so a
  // stray `x` or a closed editor would show there.
  await page.keyboard.type('x');
  await page.keyboard.press('Escape');
  await page.goBack();
  // However far Tab moves the focus, it must not land inside a part that is marked as inert.
  for (let press = 0; press < 4; press++) {
    await page.keyboard.press('Tab');
    expect(await page.evaluate(() => document.activeElement?.closest('[inert]'))).toBeNull();
  }
  // Finding `Unlock` first proves that the text was read at all, so the absence of the other words
  // means something.
  expect(await readableText(page)).toContain('Unlock');
  expect(await readableText(page)).not.toMatch(/Persona|sentence/);
  expect(await printedText(page)).toContain('Unlock');
  expect(await printedText(page)).not.toMatch(/Persona|sentence/);

  await app.control('biometrics', 'success');
  await button(page, 'Unlock').click();
  await page.getByText('Veyra is locked').waitFor({ state: 'detached' });
  expect(await field.inputValue()).toBe('Half a sentence');
  // Puts the caret behind the text, and shows that the same field accepts input again.
  await field.press('End');
  await page.keyboard.type(' and its end');
  expect(await field.inputValue()).toBe('Half a sentence and its end');
});

it('after a failed check nobody can answer a question, but stop an alarm', async () => {
  const page = await openWith({ ...MODEL, 'lock-app-biometric': 'true' }, 'success');
  await page.getByTestId('WelcomeScreen').waitFor();
  // Nobody waits for the two questions here, so the page is free while they are open. Each answer
  // is stored under its title as the index of the pressed button: `0` for Cancel, `1` for Delete.
  // The second question appears once the first is answered.
  await page.evaluate(() => {
    const ask = async (title: string, style?: 'cancel') => {
      const answer = await veyraPhone.alerts.show(title, '', [{ text: 'Cancel', style }, { text: 'Delete' }]);
      await veyraPhone.store.set(title, String(answer));
    };
    void ask('Delete the letters?', 'cancel');
    void ask('Delete the pictures?');
  });
  const answerTo = (title: string) => page.evaluate((key) => veyraPhone.store.get(key), title);
  // A trial run checks that the button could be clicked, but doesn't click. It succeeds here and
  // must time out behind the lock, which shows that the lock covers the question.
  await button(page, 'Delete').click({ trial: true });
  await app.control('biometrics', 'cancelled');
  await comeBack(page);
  await button(page, 'Unlock').waitFor();
  await expect(button(page, 'Delete').click({ trial: true, timeout: 2000 })).rejects.toThrow('Timeout');
  await page.keyboard.press('Enter');
  await page.evaluate(() => veyraPhone.notices.show({ title: 'Pills', channelId: 'alarms', category: 'alarm' }));
  await button(page, 'Stop').click();
  await button(page, 'Stop').waitFor({ state: 'detached' });
  // `null` means that nothing was stored, so neither Enter nor stopping the alarm answered a
  // question.
  expect([await answerTo('Delete the letters?'), await answerTo('Delete the pictures?')]).toEqual([null, null]);

  await app.control('biometrics', 'success');
  await button(page, 'Unlock').click();
  await button(page, 'Cancel').click();
  await page.getByText('Delete the pictures?').waitFor();
  await button(page, 'Delete').click();
  await expect.poll(() => answerTo('Delete the pictures?')).toBe('1');
  expect(await answerTo('Delete the letters?')).toBe('0');
});

it('another window can take over while the lock asks, and give back', async () => {
  const page = await openWith({ ...MODEL, 'lock-app-biometric': 'true' }, 'success');
  await page.getByTestId('WelcomeScreen').waitFor();
  // This check never ends, so the lock is still asking when the other window takes over.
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
      // Reading first puts a round trip before the write. The device must therefore wait for the
      // whole handler, not just for calls already under way, before the next window gets it.
      await veyraPhone.store.get('draft');
      await veyraPhone.store.set('draft', 'the last word');
    });
  });
  const next = await app.openPage();
  await hasPhone(next);
  expect(await next.evaluate(() => veyraPhone.store.get('draft'))).toBe('the last word');
});
