/*
 * Checks backup and restore, text colours and the mail link, each with a new app and a local
 * server that plays the engine. `beforeEach` opens no page: `settle` first stores a profile and
 * the engine's address through its own client, and then opens it. The backup test replaces `app`
 * halfway, so the helpers read the variable at each call, and `afterEach` closes whichever app is
 * current.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { DEFAULT_INFERENCE_SETTINGS } from '../app/models/User.ts';
import { RunningApp } from './support/app.ts';
import { connectClient } from './support/client.ts';
import { OpenAiServer } from './support/openAiServer.ts';

let folder: string;
let server: OpenAiServer;
let app: RunningApp;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'veyra-backup-'));
  server = await OpenAiServer.start();
  app = await RunningApp.withoutPage({ SUPPORT_EMAIL: 'help@example.org' });
});
afterEach(async () => {
  await app.close();
  await server.close();
  await rm(folder, { recursive: true, force: true });
});

/**
 * A string also matches as part of a longer name, and several screens may have such a button, so
 * the last match is pressed.
 */
const press = (name: string | RegExp) => app.page.getByRole('button', { name }).last().click();
const sees = (text: string | RegExp) => app.page.getByText(text).last().waitFor();

/** A user profile and an engine. */
async function settle(apps: string[] = []): Promise<void> {
  // The address holds the port and, after the "#", the value that a client must present to
  // connect.
  const { port, hash } = new URL(app.address);
  const client = await connectClient(Number(port), hash.slice(1));
  const persona = { name: 'Tom', desc: 'Sails', profileImg: null };
  const engine = { ...DEFAULT_INFERENCE_SETTINGS, type: 'openai', modelPath: server.chatEndpoint, persona };
  await client.call('store.setMany', {
    'inference-settings': JSON.stringify(engine),
    'enabled-apps-setting': JSON.stringify(['InferenceSettingsScreen', ...apps]),
  });
  await client.call('files.makeFolder', '/documents/app-data/wallpaper');
  client.close();
  await open();
}

async function open(): Promise<void> {
  await app.openPage();
}

async function say(text: string): Promise<void> {
  await press('Tap to chat');
  await app.page.getByPlaceholder('Type your message here').fill(text);
  await press('Send');
  // The engine echoes the text, so seeing all of it means that the reply has arrived up to its
  // last word.
  await sees(`You said: ${text}`);
}

async function restore(archive: string): Promise<void> {
  await app.control('openRoute', 'SettingsScreen');
  await press('Import From Backup');
  // Waiting for the event begins before the press that causes it. Afterwards, the event could
  // already have passed.
  const choosing = app.page.waitForEvent('filechooser');
  await press('OK');
  await (await choosing).setFiles(archive);
}

async function restart(): Promise<void> {
  const loading = app.page.waitForEvent('load');
  await press('Restart Now');
  await loading;
}

// Goes through three restores: into an empty installation, over a chat whose reply is still
// growing, and from half an archive, which must leave the data as it was.
it('a backup restores all data to a new installation, and a damaged one changes nothing', async () => {
  await settle();
  await say('The harbour is quiet');
  await app.control('openRoute', 'SettingsScreen');
  await press('Backup Data');
  await sees('keys of your engines');
  const saving = app.page.waitForEvent('download');
  await press('Save');
  const archive = join(folder, 'mine.veyradata');
  await (await saving).saveAs(archive);

  // The second app starts with its own empty data. The server keeps running, so the engine address
  // in the backup is still valid after the restore.
  await app.close();
  app = await RunningApp.withoutPage();
  await open();
  // Without a model.
  await app.page.getByRole('link', { name: "I know what I'm doing" }).click();
  await app.page.getByRole('listitem', { name: 'Expert' }).getByRole('button', { name: 'Start' }).click();
  await sees('No model selected');
  await press('Start');
  // Until the home screen is there, only the closed list of chats has such a button.
  await sees('Tap to chat');
  await press('Settings');
  await restore(archive);
  await sees('Import successful!');
  await restart();
  await press('Chat history');
  await press(/You said: The harbour is quiet/);
  await app.page.getByText('Loading model').waitFor({ state: 'detached' });
  await app.page.getByPlaceholder('Type your message here').fill('Still there?');
  await press('Send');
  await sees('You said: Still there?');
  // The name is part of the stored persona, so finding it in the request shows that the restored
  // profile is also used.
  expect(JSON.stringify(server.requests.at(-1)?.body)).toContain('Tom');

  // The growing reply must not overwrite the restored data.
  server.pauseMs = 200;
  await app.page.getByPlaceholder('Type your message here').fill('one two three four five six seven eight nine ten');
  await press('Send');
  // Only the first words are awaited, so that the restore begins before the reply is complete.
  await sees('You said: one two');
  await restore(archive);
  await restart();
  await press('Chat history');
  await press(/You said: The harbour is quiet/);
  await app.page.getByPlaceholder('Type your message here').waitFor();
  await sees('The harbour is quiet');
  // Both messages were written after the backup, so the restored data can't contain them.
  expect(await app.page.getByText(/Still there|one two/).count()).toBe(0);

  const cut = join(folder, 'cut.veyradata');
  const whole = await readFile(archive);
  // An odd length gives a fraction here, which `subarray` rounds down.
  await writeFile(cut, whole.subarray(0, whole.length / 2));
  await restore(cut);
  await sees('Unable to restore Veyra from backup.');
  await press('OK');
  // The reload makes the page read the stored data again, so the check doesn't depend on what it
  // still had in memory.
  await app.page.reload();
  await press('Chat history');
  await sees('You said: The harbour is quiet');
});

it('new colours are visible in the open chat when the user returns', async () => {
  await settle(['WallpaperAppScreen']);
  await say('Blue, please');
  await app.control('openRoute', 'WallpaperAppScreen');
  const field = app.page.getByRole('textbox', { name: 'Chat Character Text Colour' });
  // Two digits are no complete colour, so the screen must refuse to close until the value is
  // corrected.
  await field.fill('#12');
  await press('Back');
  await sees('Please correct all errors before leaving this screen.');
  await press('Ok');
  await field.fill('#1234ff');
  await press('Back');
  const colour = () =>
    app.page
      .getByText('You said: Blue, please')
      .last()
      .evaluate((text) => getComputedStyle(text).color);
  // The browser reports colours in decimal: 12, 34 and ff in hexadecimal are 18, 52 and 255.
  // Polling allows for a chat that is redrawn a little later.
  await expect.poll(colour).toBe('rgb(18, 52, 255)');
});

it('the app stays while another program opens a mail draft', async () => {
  await settle();
  await app.control('openRoute', 'SettingsScreen');
  await press('E-mail');
  // Gives the page time to be left, if the mail link were to do that. The dialog afterwards shows
  // that the app still responds.
  await app.page.waitForTimeout(500);
  await press('Run Diagnostics');
  await app.page.getByRole('dialog').waitFor();
});
