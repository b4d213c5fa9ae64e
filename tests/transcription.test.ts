/*
 * Drives the transcription screen in a real page, with generated tones as audio files and
 * simulated speech for the microphone. The settings are stored before the page opens. The tests
 * share one app and its transcript, so their order counts: the refused files expect the text of
 * the first test, and later tests clear it before they read a long file.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { DEFAULT_INFERENCE_SETTINGS } from '../app/models/User.ts';
import { RunningApp } from './support/app.ts';
import { connectClient } from './support/client.ts';
import { OpenAiServer } from './support/openAiServer.ts';
import { below, installAppData, tones, voiceChatData, wavFile } from './support/speechModels.ts';

let app: RunningApp;
let server: OpenAiServer;

beforeAll(async () => {
  server = await OpenAiServer.start();
  app = await RunningApp.withoutPage();
  await installAppData(app.dataFolder, below('voice-chat', voiceChatData()));
  const { port, hash } = new URL(app.address);
  const client = await connectClient(Number(port), hash.slice(1));
  const apps = ['InferenceSettingsScreen', 'VoiceChatAppScreen', 'TranscriptionAppScreen'];
  const engine = { ...DEFAULT_INFERENCE_SETTINGS, type: 'openai', modelPath: server.chatEndpoint, apiModel: 'test' };
  // Written through a client while no page is open, so that the page finds these settings when it
  // starts.
  await client.call('store.setMany', {
    'enabled-apps-setting': JSON.stringify(apps),
    'inference-settings': JSON.stringify(engine),
    'start-screen': 'history',
  });
  client.close();
  await app.openPage();
  await app.control('openRoute', 'TranscriptionAppScreen', {});
  await sees('Press the microphone to start recording.');
});
afterAll(async () => {
  await app.close();
  await server.close();
});

/**
 * Without `exact`, a part of a name would match too. `last` picks the latest in the document if
 * several elements match.
 */
const button = (name: string) => app.page.getByRole('button', { name, exact: true }).last();
const sees = (text: string | RegExp) => app.page.getByText(text).last().waitFor();

async function process(name: string, content: Uint8Array): Promise<void> {
  const path = join(app.dataFolder, name);
  await writeFile(path, content);
  await button('Transcribe Audio File').click();
  // The wait begins before the click and is awaited after it. Begun later, it could miss the
  // event; awaited here, it would block the click that causes it.
  const choosing = app.page.waitForEvent('filechooser');
  await button('Process Audio File').click();
  await (await choosing).setFiles(path);
}

const talk = tones([500, 0.5], [0, 2], [2000, 0.5], [0, 2]);

it('a WAV file is transcribed sentence by sentence', async () => {
  // The ending in capitals must be accepted as well.
  await process('talk.WAV', wavFile(talk));
  await sees('File processing complete!');
  await sees(/hello\s+world/i);
});

it.each([
  ['a.mp3', new Uint8Array(9), 'Invalid File', /You must select a WAV file/],
  ['text.wav', new Uint8Array(99), 'Error', /This is not a WAV file/],
  ['stereo.wav', wavFile(talk, { channels: 2 }), 'Error', /This file has 2 channels/],
  ['fine.wav', wavFile(talk, { bits: 24 }), 'Error', /24 bit/],
  ['fast.wav', wavFile(talk, { rate: 44_100 }), 'Error', /44.1 kHz/],
])('%s is refused with a reason, and what was written stays', async (name, content, title, reason) => {
  await process(name, content);
  await sees(title);
  await sees(reason);
  await button('OK').click();
  // This is the text from the first test, which a refused file must not remove.
  await sees(/hello\s+world/i);
  expect(await button('Record').isEnabled()).toBe(true);
});

/** Reading takes some seconds. */
const minutes = (count: number) => {
  // Twelve rounds of 0.5 + 0.5 + 4 seconds make 60 seconds.
  const minute = Array.from({ length: 12 }, () => [...tones([500, 0.5], [2000, 0.5], [0, 4])]).flat();
  const all = new Int16Array(count * minute.length);
  for (let at = 0; at < all.length; at += minute.length) all.set(minute, at);
  return wavFile(all);
};
/**
 * Runs inside the page and reads the stored transcript, not the text on the screen.
 */
const transcript = () => app.page.evaluate(() => veyraPhone.store.get('transcript'));
const UNFINISHED = "(The file wasn't read to its end.)";

async function clear(): Promise<void> {
  await button('Clear').click();
  await button('Clear').click();
  await sees('Transcription will appear here...');
}

it('a long file is transcribed whole while the assistant is used, which says why it doesn’t listen', async () => {
  await clear();
  await process('long.wav', minutes(20));
  await sees(/hello/i);
  await app.control('openAssistant');
  await button('Voice chat').click();
  await sees('An audio file is being written down. You can speak when that is done.');
  await button('OK').click();
  await app.page.keyboard.press('Escape');
  await sees('File processing complete!');
  // 20 minutes with 12 rounds each give 240 pairs of words, so a lost or doubled passage changes
  // the count. It is polled because the store may lag behind the message on the screen.
  await expect.poll(async () => (await transcript())?.match(/hello\s+world/gi)?.length).toBe(240);
});

it('a transcript says that the user stopped the reading, or that the page was closed', async () => {
  await clear();
  await process('long.wav', minutes(20));
  // Waits for the first words, so that the stop comes in the middle of reading and there is a text
  // to keep.
  await sees(/hello/i);
  await button('Stop').click();
  await sees(UNFINISHED);
  await clear();

  await process('long.wav', minutes(20));
  await sees(/hello/i);
  // The reload ends the reading without the Stop button. Both the words and the note must be there
  // when the screen is opened again.
  await app.page.reload();
  await app.control('openRoute', 'TranscriptionAppScreen', {});
  await sees(/hello/i);
  await sees(UNFINISHED);
  await clear();
});

it('speech is transcribed', async () => {
  await button('Record').click();
  await sees('Listening...');
  // The partial text differs from the final one, so the next check can't be met by `GOOD` alone.
  await app.control('say', 'Good morning.', { partial: ['GOOD'] });
  await sees('Good morning.');
  await button('Stop').click();
  await sees('Press the microphone to start recording.');
});
