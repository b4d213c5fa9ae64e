/*
 * Sets up engines on the settings screen as a user would, and then proves them in a chat.
 * Endpoints are played by local servers that record their requests, so the tests can compare both
 * the visible answer and what was sent; the last test runs a small model file instead. Each test
 * gets a new home folder and a new app that is already on the settings screen. Answers have to be
 * prepared with `willAnswer` before the message is sent; otherwise the server repeats the user's
 * text.
 */
import { copyFile, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { RunningApp } from './support/app.ts';
import { OpenAiServer } from './support/openAiServer.ts';

/**
 * The app runs with this as its home, and the file picker offers the model that the last test puts
 * here.
 */
let home: string;
let app: RunningApp;

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'veyra-home-'));
  app = await RunningApp.start({ HOME: home });
  await app.control('openRoute', 'InferenceSettingsScreen');
});
afterEach(async () => {
  await app.close();
  await rm(home, { recursive: true, force: true });
});

/**
 * Takes the last match in the page, because an open dialog follows the screen it covers. While an
 * editor asks for confirmation, `Delete` is thus the button of the question, not of the editor.
 */
const press = (name: string | RegExp) => app.page.getByRole('button', { name }).last().click();
const sees = (text: string | RegExp) => app.page.getByText(text).last().waitFor();

async function say(text: string): Promise<void> {
  await app.page.getByPlaceholder('Type your message here').fill(text);
  await press('Send');
}

async function openChat(): Promise<void> {
  await app.control('openRoute', 'WelcomeScreen', {});
  await press('Tap to chat');
  await modelIsLoaded();
}

async function modelIsLoaded(): Promise<void> {
  await app.page.getByPlaceholder('Type your message here').waitFor();
  // This also passes at once if the text was never shown, so the input field has to be awaited
  // first.
  await app.page.getByText('Loading model').waitFor({ state: 'detached' });
}

it('chats with an endpoint after selecting one of its models', async () => {
  const server = await OpenAiServer.start();
  try {
    server.models = ['zeta', 'alpha-7b'];
    await press(/Add Custom Model.*cloud model/);
    await press('OpenAI API');
    const { page } = app;
    await page.getByLabel('Name', { exact: true }).fill('My server');
    await page.getByLabel('Endpoint').fill(server.chatEndpoint);
    const key = page.getByLabel('API Key');
    // The spaces around the key must not be sent: the header below has to be exactly `Bearer
    // sk-test`.
    await key.fill(' sk-test ');
    expect(await key.getAttribute('type')).toBe('password');
    await press('Search');
    await page.getByRole('combobox', { name: 'Model' }).click();
    await page.getByRole('option', { name: 'alpha-7b' }).click();
    await press('Save');
    await sees('My server');
    await sees('alpha-7b');
    // The array must also have the same length, so the search was the only request so far, and
    // saving sent none.
    expect(server.requests).toMatchObject([{ path: '/v1/models', headers: { authorization: 'Bearer sk-test' } }]);

    server.willAnswer('Good to see you.');
    await openChat();
    await say('Hello');
    await sees('Good to see you.');
    expect(server.requests.at(-1)?.body.model).toBe('alpha-7b');

    // Two answers are queued: a stream that holds only a refusal, and one for the next message.
    // The refusal appears in a dialog, and the chat has to work again once it is closed.
    server.willAnswer({ raw: ['data: {"choices":[{"delta":{"refusal":"I can not help."}}]}\n\n'] }, 'Gladly.');
    await say('Break in');
    await sees(/I can not help\./);
    await press('OK');
    await say('Then tell a joke');
    await sees('Gladly.');
  } finally {
    await server.close();
  }
});

it('an editor asks before it deletes', async () => {
  const { page } = app;
  await press('Add Persona');
  await page.getByLabel('Name', { exact: true }).fill('Ada');
  await press('Save');
  await press('Switch: My Personas');
  await press('Edit: Ada');
  await press('Delete');
  await sees('Are you sure you want to delete?');
  await press('Cancel');
  await page.getByText('Are you sure you want to delete?').waitFor({ state: 'detached' });
  // Cancelling closes only the question; the editor stays open with its content.
  expect(await page.getByLabel('Name', { exact: true }).inputValue()).toBe('Ada');
  await press('Delete');
  await sees('Are you sure you want to delete?');
  await press('Delete');
  await expect.poll(() => page.getByText('Ada').count()).toBe(0);
});

it('the open chat continues with a newly configured engine', async () => {
  const server = await OpenAiServer.start();
  try {
    // No engine exists yet, so the chat opens without one and offers to choose it.
    await openChat();
    await press('Choose a model');
    await press(/Add Custom Model.*cloud model/);
    await press('OpenAI API');
    await app.page.getByLabel('Name', { exact: true }).fill('Mended');
    await app.page.getByLabel('Endpoint').fill(server.chatEndpoint);
    await press('Save');
    await sees('Mended');
    // The closing dialog still restores the focus.
    await app.page.getByRole('button', { name: 'Save', exact: true }).waitFor({ state: 'detached' });
    await press('Back');
    await say('Are you there now?');
    await sees('You said: Are you there now?');
  } finally {
    await server.close();
  }
});

it('after the key was corrected, a question with a picture is answered without typing it again', async () => {
  const { page } = app;
  // The first server stands for the wrong key and rejects the question with 401. The second takes
  // over once it has been added.
  const [refusing, server] = [await OpenAiServer.start(), await OpenAiServer.start()];
  const choose = async (name: string, endpoint: string) => {
    await press(/Add Custom Model.*cloud model/);
    await press('OpenAI API');
    await page.getByLabel('Name', { exact: true }).fill(name);
    await page.getByLabel('Endpoint').fill(endpoint);
    await press('Save');
    await sees(name);
    // Waits until the editor is gone, so that the next press can't hit one of its buttons.
    await page.getByRole('button', { name: 'Save', exact: true }).waitFor({ state: 'detached' });
  };
  try {
    await choose('Wrong key', refusing.chatEndpoint);
    await openChat();
    await press('Chat actions');
    const chooser = page.waitForEvent('filechooser');
    await press('Image');
    await (await chooser).setFiles('app/assets/profile.jpg');
    await press('Use');
    refusing.willAnswer({ status: 401, body: 'no such key' });
    await say('Who is it?');
    await press('OK');
    await app.control('openRoute', 'InferenceSettingsScreen');
    await choose('Mended', server.chatEndpoint);
    await press('Back');
    // Brings back the text and the picture of the failed message, so nothing is typed or chosen
    // again.
    await press('Edit and send again');
    await page.getByRole('button', { name: 'Remove picture' }).waitFor();
    await press('Send');
    await sees('You said: Who is it?');
    // The picture itself must be part of the message, not just its name or path.
    expect(JSON.stringify(server.requests.at(-1)?.body.messages.at(-1))).toContain('data:image/');
  } finally {
    await Promise.all([refusing.close(), server.close()]);
  }
});

it('chats with a model file picked from the disk, and remembers the user after a restart', async () => {
  await copyFile('tests/fixtures/tiny-chat.gguf', join(home, 'tiny-chat.gguf'));
  await press(/Add Custom Model.*cloud model/);
  await press('Internal Storage');
  await press('tiny-chat.gguf');
  await sees('models/tiny-chat.gguf');
  // The app has its own copy now.
  await rm(join(home, 'tiny-chat.gguf'));
  await openChat();
  await say('My name is Tom');
  // The full stop or exclamation mark matters: the user's own message ends in a bare `Tom` and
  // must not count as the answer.
  await sees(/Tom[.!]/);
  const stored = () => app.page.evaluate(() => veyraPhone.database.execute('SELECT Message FROM ChatHistory'));
  // The device is killed next, so the answer has to be in the database before that.
  await expect.poll(async () => JSON.stringify(await stored())).toMatch(/Tom[.!]/);

  await app.killDevice();
  await app.page.close();
  await app.startDevice();
  await app.openPage();
  await press('Chat history');
  await press(/Tom[.!]/);
  await modelIsLoaded();
  await say('What is my name?');
  // The model can know this only from the messages that were loaded from the database.
  await sees('Your name is Tom.');
});
