/*
 * Plays a scene of two characters and a narrator in the running app, with a browser page for the
 * taps and a remote phone for direct access to store, files and database. Both tests share one app
 * and run in order: the first needs the cloud engine that `beforeAll` stores, the second switches
 * to the local model file. Connecting the remote phone takes the device from the page, so a page
 * is loaded or reloaded after each group of direct calls. The helpers wait for visible signs, such
 * as an enabled button, before the next step.
 */
import { readFile } from 'node:fs/promises';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { DEFAULT_INFERENCE_SETTINGS, type InferenceSettings } from '../app/models/User.ts';
import { Database } from '../app/services/database/Database.ts';
import { UserSettingKey } from '../app/services/settings/UserSettingKey.ts';
import { phone } from '../phone/ports/phone.ts';
import { RunningApp } from './support/app.ts';
import { RemotePhone } from './support/RemotePhone.ts';
import { tapTwice } from './support/tapTwice.ts';

const MODEL = '/documents/models/tiny-chat.gguf';
const BOTH = ['Anna', 'Boris'];
const SCENE = {
  name: 'Tavern',
  description: 'Rain drums on the roof.',
  image: null,
  backgroundImage: null,
  chatBackgroundImage: null,
  interactivity: null,
  participants: null,
  attachedLorebookIds: null,
  basicMode: true,
};

let app: RunningApp;
let remote: RemotePhone;

/** Maximum tokens of a reply, because the tiny model never ends its lines. */
const SHORT = 12;
/**
 * Stored as the maximum length before the step that presses Stop, where `SHORT` would end the line
 * after 12 tokens.
 */
const ENDLESS = -1;

/**
 * The engine is merged over the defaults and not over the stored settings, so a call without
 * `type` also drops the cloud engine of an earlier call. The page learns of the new values only
 * when it is loaded afterwards.
 */
async function prepare(engine: Partial<InferenceSettings>, longestReply: number): Promise<void> {
  await remote.connect();
  await phone.store.set('inference-settings', JSON.stringify({ ...DEFAULT_INFERENCE_SETTINGS, ...engine }));
  await phone.store.set(UserSettingKey.MAX_RESPONSE_LENGTH, String(longestReply));
}

beforeAll(async () => {
  app = await RunningApp.withoutPage();
  remote = new RemotePhone(app);
  // Model file, scene and settings must be in place before `openPage`, because the app reads them
  // from the device.
  await remote.connect();
  await phone.files.makeFolder('/documents/models');
  await phone.files.writeBytes(MODEL, await readFile('tests/fixtures/tiny-chat.gguf'));
  const people = BOTH.map((name) => ({ id: 0, name, description: 'thirsty' }));
  await (await Database.getInstance()).insertRoleplayScene(SCENE, people);
  await prepare({ type: 'openai', modelPath: 'https://localhost', apiModel: 'test' }, SHORT);
  await app.openPage();
  // A test may replace the page only after the page has connected.
  await button('Chat history').waitFor();
});
afterAll(() => app.close());

const button = (name: string) => app.page.getByRole('button', { name, exact: true });
const field = () => app.page.getByPlaceholder('Type your message here');
/**
 * A disabled button is visible too, so waiting for the button alone would succeed while a line is
 * still being generated.
 */
const isUsersTurn = () => button('Random').and(app.page.locator(':enabled')).waitFor();
const speaker = (name: string) => app.page.getByRole('radio', { name, exact: true });

async function startScene(): Promise<void> {
  await app.control('openRoute', 'RoleplayScreen');
  await button('Start Tavern').click();
}

/**
 * Sends a line that the user has typed for this speaker. The final wait matches part of a text, so
 * brackets around a narrator's line don't matter.
 */
async function write(name: string, text: string): Promise<void> {
  await speaker(name).click();
  await field().fill(text);
  // The second tap must not request a line, although "Play" is there now.
  await tapTwice(button('Send'));
  // While it is being stored, no other line can be sent.
  await app.page.getByRole('log').getByText(text).last().waitFor();
}

/**
 * Returns as soon as the line is requested. Callers wait with `isUsersTurn` or end the line with
 * `pressStop`.
 */
async function play(name: string): Promise<void> {
  await speaker(name).click();
  await button('Play').click();
}

/** The lines of the newest chat, as [speaker, text]. */
async function stored(): Promise<[string, string][]> {
  const database = await Database.getInstance();
  const [chat] = await database.getChatHistoryGroups();
  const lines = await database.findChatHistoryBySessionId(chat?.sessionId ?? '');
  const people = await database.findRoleplaySceneCharactersBySceneId(chat?.roleplayId ?? 0);
  // Lines refer to a character as "roleplay" plus its row id, so id 2 is found as "roleplay2". An
  // id without a matching character is returned unchanged.
  const nameOf = (id: string) => people.find((person) => `roleplay${person.id}` === id)?.name ?? id;
  return lines.map(({ characterId, message }) => [nameOf(characterId), message]);
}

/** The visible lines, oldest first. */
const shown = () => app.page.getByRole('log').getByRole('group').allInnerTexts();

async function act(text: string, action: 'Edit' | 'Delete'): Promise<void> {
  // Holding the button down for 600 ms makes this a long press, which opens the menu of the line.
  await app.page.getByRole('log').getByText(text, { exact: true }).click({ delay: 600 });
  await app.page.getByRole('menuitem', { name: action }).click();
}

async function edit(text: string, edited: string): Promise<void> {
  await act(text, 'Edit');
  await app.page.getByRole('textbox', { name: 'Edit Message' }).fill(edited);
  await button('Save').click();
  await app.page.getByRole('textbox', { name: 'Edit Message' }).waitFor({ state: 'detached' });
  await isUsersTurn();
}

/** If the line ends before the button is pressed, the next one is stopped. */
async function stopLine(name: string): Promise<void> {
  do await play(name);
  while (!(await pressStop()));
  await isUsersTurn();
}

/** Returns false if the line had ended already. */
async function pressStop(): Promise<boolean> {
  const stop = button('Stop');
  // Tries at least twice, for up to two seconds each, and goes on while the button is visible. A
  // click can fail although the line is still running, so one failure doesn't prove that it has
  // ended.
  for (let tries = 0; tries < 2 || (await stop.isVisible()); tries++) {
    const isPressed = await stop.click({ timeout: 2000 }).then(
      () => true,
      () => false,
    );
    if (isPressed) return true;
  }
  return false;
}

/** Opens the scene from the history, which shows its newest line. */
async function openAgain(newest: string): Promise<void> {
  await app.page.reload();
  await button('Chat history').click();
  await app.page.getByText(newest).click();
  await isUsersTurn();
}

it("a message shows that scenes don't support cloud engines", async () => {
  await startScene();
  await app.page.getByText('Due to technical limitations, roleplay only supports local GGUF or PTE models.').waitFor();
  await button('OK').click();
  await button('Back').click();
});

it('ten lines are written, changed and cut off, and are in order after a power failure', async () => {
  const { page } = app;
  // Without a `type`, the default one replaces "openai" from `beforeAll`.
  await prepare({ modelPath: MODEL }, SHORT);
  await page.reload();
  await startScene();
  await isUsersTurn();
  expect(await app.page.title()).toBe('Scene – Veyra');
  await write('Narrator', 'It rains');
  await play('Boris');
  await isUsersTurn();
  for (const [name, text] of [
    ['Anna', 'Two ales?'],
    ['Boris', 'Three.'],
    ['Anna', 'You are alone.'],
    ['Narrator', 'A chair moves.'],
  ] as const)
    await write(name, text);
  await play('Anna');
  await isUsersTurn();
  await write('Boris', 'Did you see that?');

  await edit('Three.', 'Four.');
  await edit('Did you see that?', 'Who moved it?');
  await act('You are alone.', 'Delete');
  // The history may be loaded by now, and has such buttons too.
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await isUsersTurn();

  await write('Anna', 'Nobody.');
  await prepare({ modelPath: MODEL }, ENDLESS);
  await openAgain('Nobody.');
  await stopLine('Anna');
  await write('Boris', 'I leave.');
  await page.getByText('I leave.').waitFor();
  const before = await shown();
  await page.waitForTimeout(300);
  // The device is stopped without closing the app first, so only what has already been stored can
  // come back.
  await remote.kill();
  await app.startDevice();
  await openAgain('I leave.');
  // The oldest lines are rendered later.
  await expect.poll(shown).toEqual(before);

  await remote.connect();
  const lines = await stored();
  const texts = lines.map(([, text]) => text);
  // After the deletion the order is: 0 rain, 1 Boris's generated line, 2 to 4 the ales, the edited
  // answer and the chair, 5 Anna's generated line, 6 and 7 the next two written ones. `stopLine`
  // may add more than one line after that, so the last is looked up from the end.
  expect(texts[0]).toBe('[It rains]');
  expect(texts.slice(2, 5)).toEqual(['Two ales?', 'Four.', '[A chair moves.]']);
  expect(texts.slice(6, 8)).toEqual(['Who moved it?', 'Nobody.']);
  expect(texts.at(-1)).toBe('I leave.');
});
