import { readdirSync } from 'node:fs';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { ZipFile } from 'yazl';
import { DEFAULT_INFERENCE_SETTINGS } from '../app/models/User.ts';
import { RunningApp } from './support/app.ts';
import { connectClient } from './support/client.ts';
import { OpenAiServer } from './support/openAiServer.ts';
import { ESPEAK_DATA, piperVoice, VOICE_RATE } from './support/speechModels.ts';

let app: RunningApp;
let server: OpenAiServer;
let store: string;

beforeAll(async () => {
  store = await mkdtemp(join(tmpdir(), 'veyra-store-'));
  await mkdir(join(store, 'app-data'));
  await writeFile(join(store, 'app-data/piper_medium_enUS_v3.zip'), await voiceArchive('en_US-joe-medium'));
  server = await OpenAiServer.start();
  app = await RunningApp.withoutPage({ DOWNLOAD_STORE: store });
  const { port, hash } = new URL(app.address);
  const client = await connectClient(Number(port), hash.slice(1));
  const engine = { ...DEFAULT_INFERENCE_SETTINGS, type: 'openai', modelPath: server.chatEndpoint, apiModel: 'test' };
  await client.call('store.set', 'inference-settings', JSON.stringify(engine));
  await client.call('store.set', 'start-screen', 'history');
  client.close();
  await app.openPage();
  await app.page.addInitScript(listen);
  await app.page.reload();
});

afterAll(async () => {
  await app.close();
  await server.close();
  await rm(store, { recursive: true, force: true });
});

/** Packed like a published archive. */
async function voiceArchive(voice: string): Promise<Buffer> {
  const zip = new ZipFile();
  const folder = `vits-piper-${voice}`;
  for (const [name, content] of Object.entries(piperVoice(`${voice}.onnx`))) {
    zip.addBuffer(Buffer.from(content), `${folder}/${name}`);
  }
  for (const entry of readdirSync(ESPEAK_DATA, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name);
    if (entry.isFile()) zip.addFile(path, `${folder}/espeak-ng-data/${path.slice(ESPEAK_DATA.length + 1)}`);
  }
  zip.end();
  return buffer(zip.outputStream);
}

/** Runs in the page. Counts the played samples by their rate, which is different for each voice. */
function listen(): void {
  const heard: Heard = {};
  class ListenedNode extends AudioWorkletNode {
    constructor(context: BaseAudioContext, name: string, options?: AudioWorkletNodeOptions) {
      super(context, name, options);
      const { port } = this;
      const post = port.postMessage.bind(port);
      port.postMessage = (part: { samples?: Int16Array }) => {
        heard[context.sampleRate] = (heard[context.sampleRate] ?? 0) + (part.samples?.length ?? 0);
        post(part);
      };
    }
  }
  Object.assign(window, { heard, AudioWorkletNode: ListenedNode });
}

type Heard = Record<number, number>;
const heard = () => app.page.evaluate(() => ({ ...(window as unknown as { heard: Heard }).heard }));
const button = (name: string) => app.page.getByRole('button', { name, exact: true }).last();

/** Sample rates of all voices that are used for a reply. */
async function hearReplyOf(character: string): Promise<number[]> {
  const before = await heard();
  await app.control('openRoute', 'CharacterSelectionScreen');
  const card = app.page.getByTestId('CharacterSelectionScreen').getByRole('button', { name: character, exact: true });
  await vi.waitFor(async () => {
    await card.click();
    // A press that comes while the chat before it is still closing doesn't count.
    await button('New Chat').waitFor({ timeout: 5000 });
  });
  await button('New Chat').click();
  await button('Chat actions').click();
  await button('Speak Responses').click();
  await app.page.getByPlaceholder('Type your message here').last().fill('Hi there.');
  await button('Send').click();
  const speaks = (now: Heard) =>
    Object.keys(now)
      .map(Number)
      .filter((rate) => now[rate] !== before[rate]);
  await vi.waitFor(async () => expect(speaks(await heard())).not.toEqual([]));
  return speaks(await heard());
}

it('a Piper voice is downloaded, played, and used for one character', async () => {
  const { page } = app;
  await app.control('openRoute', 'BrowseAppsScreen');
  await page.getByText('English US - Medium Quality').click();
  await page.getByRole('link', { name: 'Joe' }).waitFor();
  await button('Download').click();
  await button('Go to App').click();
  await page.getByText("Its data isn't available yet.").first().waitFor();
  await page.getByRole('textbox', { name: 'Sample Text' }).fill('Hello, my friend.');
  await button('Play: Joe').click();
  await page.getByLabel('Speaking: Joe').waitFor();
  await button('Play: Joe').waitFor();
  expect((await heard())[VOICE_RATE]).toBeGreaterThan(VOICE_RATE);

  await app.control('openRoute', 'CreateCharacterScreen', { characterId: 0 });
  await page.getByRole('textbox', { name: 'Character Name', exact: true }).fill('Ida Finch');
  await page.getByRole('textbox', { name: 'Description', exact: true }).fill('Keeps the lighthouse.');
  await page.getByRole('tab', { name: 'Advanced' }).click();
  await button('Google/iOS Default').click();
  const dialog = page.getByRole('dialog', { name: 'Select Voice' });
  await dialog.getByPlaceholder('Search Voices by name or tag...').fill('joe');
  await dialog.getByText('Joe', { exact: true }).click();
  await button('Joe').waitFor();
  await button('Save').click();

  expect(await hearReplyOf('Ida Finch')).toEqual([VOICE_RATE]);
  expect(await hearReplyOf('Davuz')).not.toContain(VOICE_RATE);
});
