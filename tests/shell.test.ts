/*
 * Checks what surrounds the single screens: start, history drawer, back navigation, lock,
 * notifications, error log and language. Each test starts its own app, and where settings matter,
 * `settled` stores them through a client before a page is opened. `openIn` puts a page with other
 * browser options in place of `app.page`, so the helpers look the page up at each call. Tests that
 * read the database connect a client of their own, which takes the device from the page.
 */
import { existsSync, readFileSync } from 'node:fs';
import type { BrowserContextOptions, Locator, Page } from 'playwright-core';
import { afterEach, expect, it, vi } from 'vitest';
import type { ResultSet } from '../phone/ports/database.ts';
import { RunningApp } from './support/app.ts';
import { connectClient } from './support/client.ts';

/**
 * With an engine chosen, the app starts on the welcome screen; an empty data folder leads to the
 * onboarding instead. No test here creates the model file.
 */
const MODEL = { 'inference-settings': JSON.stringify({ type: 'local', modelPath: '/documents/models/m.gguf' }) };

let app: RunningApp;

afterEach(() => app.close());

/**
 * Needs a started app, since port and access value are taken from its address. The caller closes
 * the client.
 */
const connect = () => {
  const { port, hash } = new URL(app.address);
  return connectClient(Number(port), hash.slice(1));
};

/** Starts the app with these settings, without opening its page. */
async function settled(settings: Record<string, string>): Promise<void> {
  app = await RunningApp.withoutPage();
  const client = await connect();
  await client.call('store.setMany', settings);
  client.close();
}

const screen = (route: string): Locator => app.page.getByTestId(route);
const shows = (locator: Locator) => locator.waitFor();

/**
 * A closed drawer is either not rendered or lies to the left of the window. The limit of -1
 * accepts a drawer that is less than a pixel short of its final place: -0.4 counts as open, -300
 * doesn't.
 */
async function isHistoryOpen(): Promise<boolean> {
  const drawer = await screen('HistoryDrawer').boundingBox();
  return drawer !== null && drawer.x > -1;
}

it('starts with the onboarding, all folders, and a closed history for an empty data folder', async () => {
  app = await RunningApp.start();
  await shows(screen('SplashScreen'));
  expect(await isHistoryOpen()).toBe(false);
  // Looks on the disk and not in the page. The folder is passed as the message, so a failure names
  // the one that is absent.
  for (const folder of ['documents/models/vision', 'documents/task-manager/pending', 'caches/logs/llamacpp']) {
    expect(existsSync(`${app.dataFolder}/roots/${folder}`), folder).toBe(true);
  }
});

it('opens the history at the start if the user has chosen it', async () => {
  await settled({ ...MODEL, 'start-screen': 'history' });
  await app.openPage();
  await shows(screen('WelcomeScreen'));
  expect(await isHistoryOpen()).toBe(true);
});

it('the history follows swipes; the back button closes it first, then the screen', async () => {
  await settled(MODEL);
  const page = await app.openPage();
  await shows(screen('WelcomeScreen'));
  // Polls, because the drawer needs time to slide.
  const isOpen = (open: boolean) => vi.waitFor(async () => expect(await isHistoryOpen()).toBe(open));
  // A busy page may miss the touch.
  const swipeUntil = (open: boolean, from: number, to: number) =>
    vi.waitFor(async () => {
      // The gesture itself is repeated with each check, as a touch that was missed would have no
      // effect later either.
      await swipe(page, from, to);
      expect(await isHistoryOpen()).toBe(open);
    });
  // A swipe to the right opens the drawer, one to the left closes it.
  await swipeUntil(true, 40, 240);
  await swipeUntil(false, 300, 60);

  // This screen disables the swipe, but not for screens that are opened from it.
  await app.control('openRoute', 'BrowseAppsScreen');
  await shows(page.getByRole('heading', { name: 'Browse Apps' }));
  await page.waitForTimeout(500);
  await swipe(page, 40, 240);
  // The drawer should stay closed here, and `isOpen(false)` would succeed at once, before a
  // wrongly opened drawer had moved. The pause gives it that time.
  await page.waitForTimeout(500);
  await isOpen(false);
  await app.control('openRoute', 'ViduvuzUredaAppScreen');
  await shows(screen('ViduvuzUredaAppScreen'));
  await page.waitForTimeout(500);
  await swipeUntil(true, 40, 240);
  // The first step back may close only the drawer, so the screen must still be visible. The second
  // one removes the screen.
  await page.goBack();
  await isOpen(false);
  expect(await screen('ViduvuzUredaAppScreen').isVisible()).toBe(true);
  await page.goBack();
  await screen('ViduvuzUredaAppScreen').waitFor({ state: 'detached' });
});

/**
 * Sends raw touch events through the browser's debugging protocol, since the drawer has to follow
 * a moving finger and a tap wouldn't do.
 */
async function swipe(page: Page, from: number, to: number): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  // The end of a touch is sent with an empty list of points, because no finger is left on the
  // screen.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', x?: number) =>
    browser.send('Input.dispatchTouchEvent', { type, touchPoints: x === undefined ? [] : [{ x, y: 600 }] });
  await touch('touchStart', from);
  // Eight equal steps: from 40 to 240 the finger moves by 25 each time, over 65 and 90 up to
  // exactly 240.
  for (let step = 1; step <= 8; step++) await touch('touchMove', from + ((to - from) * step) / 8);
  await touch('touchEnd');
}

it('shows a frame on large screens, which fills a narrow window without a reload', async () => {
  await settled(MODEL);
  await openIn({ viewport: { width: 1366, height: 768 }, hasTouch: false, isMobile: false });
  const { page } = app;
  const phone = page.frameLocator('#phone');
  await shows(phone.getByTestId('WelcomeScreen'));
  // The frame is centred: (1366 - 576) / 2 = 395.
  expect(await page.locator('#phone').boundingBox()).toMatchObject({ width: 576, x: 395 });
  // The address that was opened has its access value after the "#", which must not stay visible in
  // the address bar.
  expect(page.url()).not.toContain('#');

  // Opened before the window shrinks: if the frame were loaded anew, this screen would be gone.
  await app.control('openRoute', 'ViduvuzUredaAppScreen');
  await page.setViewportSize({ width: 400, height: 700 });
  expect(await page.locator('#phone').boundingBox()).toEqual({ x: 0, y: 0, width: 400, height: 700 });
  await shows(phone.getByTestId('ViduvuzUredaAppScreen'));
  // The frame's steps are part of the outer page's history, so going back there closes the screen
  // inside.
  await page.evaluate(() => history.back());
  await phone.getByTestId('ViduvuzUredaAppScreen').waitFor({ state: 'detached' });
  await shows(phone.getByTestId('WelcomeScreen'));
});

// Closes the assistant in both ways, first with the back button and then from the device. After
// the first, the app beneath must be there again.
it('opens and closes the assistant over the app', async () => {
  await settled(MODEL);
  const page = await app.openPage();
  await shows(screen('WelcomeScreen'));
  const assistant = screen('AssistantModule');
  await app.control('openAssistant');
  await shows(assistant);
  // Its model doesn't exist.
  await page.getByRole('button', { name: 'OK', exact: true }).click();
  await page.goBack();
  await assistant.waitFor({ state: 'detached' });
  await shows(screen('WelcomeScreen'));
  await app.control('openAssistant');
  await shows(assistant);
  await app.control('closeAssistant');
  await assistant.waitFor({ state: 'detached' });
});

it('while it is locked, no text can be shared and no backup be made', async () => {
  // The old version number makes the upgrade notice due, whose Backup button must stay away until
  // the app is unlocked.
  await settled({ ...MODEL, 'lock-app-biometric': 'true', 'last-app-version': '5.0.0' });
  await app.control('biometrics', 'cancelled');
  const page = await app.openPage();
  await shows(page.getByText('Veyra is locked'));
  await app.control('shareText', 'a secret');
  // By now the notice about an upgrade would be visible.
  await page.waitForTimeout(1500);
  // Counts elements instead of checking their visibility, so content that is merely covered by the
  // lock would fail the test too.
  expect(await screen('WelcomeScreen').count()).toBe(0);
  const backup = page.getByRole('button', { name: 'Backup', exact: true });
  expect(await backup.count()).toBe(0);

  await app.control('biometrics', 'success');
  // Coming back from the background makes the app ask for the fingerprint again, this time with
  // success.
  await app.control('appState', 'background');
  await app.control('appState', 'active');
  await shows(screen('WelcomeScreen'));
  await shows(backup);
  // The text shared during the lock is dropped, not kept until the app is unlocked.
  expect(await page.getByText('a secret').count()).toBe(0);
});

it("a character's notification opens its chat, which ends with the message", async () => {
  await settled(MODEL);
  await app.openPage();
  await shows(screen('WelcomeScreen'));
  // Another client replaces the page for a moment.
  const client = await connect();
  // Five minutes in the past, so the notice is due as soon as it is scheduled.
  const due = Date.now() - 5 * 60_000;
  // The call returns a list of results, of which a single statement needs just the first.
  const query = async (sql: string, ...values: unknown[]) =>
    ((await client.call('database.execute', sql, values)) as ResultSet[])[0] as ResultSet;
  const columns = 'INSERT INTO UnreadMessage (Timestamp, Message, CharacterId, SessionId) VALUES (?, ?, ?, ?)';
  const { insertId } = await query(columns, due, 'Still awake?', 'isabella', '@ch_1');
  // The notice finds its message through the row id: a row with id 1 gives "proactive-message-1".
  const notice = { id: `proactive-message-${insertId}`, title: 'Isabella', channelId: 'veyra-chats' };
  await client.call('notices.schedule', notice, { at: due });
  await vi.waitFor(async () => expect(await app.control('shownNotices')).toHaveLength(1));
  await app.control('pressNotice', notice.id);
  client.close();

  // The notice was pressed while the client held the device, so the new page has to learn of it
  // when it starts.
  await app.openPage();
  await shows(screen('ChatScreen'));
  const after = await connect();
  const [messages] = (await after.call(
    'database.execute',
    'SELECT Message FROM ChatHistory WHERE SessionId = ? ORDER BY Timestamp',
    ['@ch_1'],
  )) as ResultSet[];
  // Comparing the whole list also excludes a message that was stored twice. Its row in
  // `UnreadMessage` must be gone as well.
  expect(messages?.rows.map((row) => row.Message)).toEqual(['Still awake?']);
  const [unread] = (await after.call('database.execute', 'SELECT * FROM UnreadMessage')) as ResultSet[];
  expect(unread?.rows).toEqual([]);
  after.close();
});

it('logs uncaught errors, and shows fatal ones', async () => {
  app = await RunningApp.start();
  await shows(screen('SplashScreen'));
  // Passed as a string whose last value is the timer's number, so `evaluate` doesn't wait for the
  // rejected promise. The second error is thrown from a timer, outside the evaluated code, and so
  // stays uncaught.
  await app.page.evaluate(`Promise.reject(new Error('minor')); setTimeout(() => { throw new RangeError('major'); })`);
  await shows(app.page.getByText('An unexpected error occurred. Please restart the app.'));
  const log = `${app.dataFolder}/roots/caches/logs/rn-crash.log`;
  // The flags let "^" match at each line and "." span line breaks, as a stack has several lines.
  // The lazy ".+?" stops at the next row of dashes, so one record can't swallow another.
  const record = (name: string) =>
    new RegExp(`^\\n-{20}\\nTimestamp: \\S+Z\\nError: ${name}\\nStack:\\n.+?\\n-{20}\\n`, 'ms');
  // Also repeats while the file doesn't exist yet, because reading it throws.
  await vi.waitFor(() => {
    expect(readFileSync(log, 'utf8')).toMatch(record('Error: minor'));
    expect(readFileSync(log, 'utf8')).toMatch(record('RangeError: major'));
  });
});

it.each([
  ['es-ES', 'es', 'Buscar mensajes', 'Mensajes'],
  ['de-DE', 'en', 'Search Messages', 'Messages'],
])('speaks the language of the phone where it can: %s', async (locale, language, search, title) => {
  await settled({ ...MODEL, 'start-screen': 'history' });
  await openIn({ locale });
  await shows(app.page.getByPlaceholder(search));
  await shows(app.page.getByText(title, { exact: true }));
  // German has no translation, so the app falls back to English there.
  expect(await app.page.locator('html').getAttribute('lang')).toBe(language);
});

/**
 * The first page only provides the browser and the size of the window. The given options come last
 * and so override the phone's touch settings.
 */
async function openIn(options: BrowserContextOptions): Promise<void> {
  const page = await app.openPage();
  const context = await page
    .context()
    .browser()
    ?.newContext({ viewport: page.viewportSize(), hasTouch: true, isMobile: true, ...options });
  app.page = (await context?.newPage()) as Page;
  await app.page.goto(app.address);
}
