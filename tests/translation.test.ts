import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { ZipFile } from 'yazl';
import { DEFAULT_INFERENCE_SETTINGS } from '../app/models/User.ts';
import type { Phone } from '../phone/ports/phone.ts';
import { RunningApp } from './support/app.ts';
import { connectClient } from './support/client.ts';
import { OpenAiServer } from './support/openAiServer.ts';
import { translatorFiles } from './support/translatorModel.ts';

declare const veyraPhone: Phone;

let app: RunningApp;
let server: OpenAiServer;
let store: string;

beforeAll(async () => {
  store = await mkdtemp(join(tmpdir(), 'veyra-store-'));
  await mkdir(join(store, 'app-data/translator'), { recursive: true });
  for (const [index, pair] of ['en-de', 'de-en'].entries()) {
    await writeFile(join(store, `app-data/translator/${pair}.zip`), await archiveOf(translatorFiles(index + 1)));
  }
  server = await OpenAiServer.start();
  app = await RunningApp.withoutPage({ DOWNLOAD_STORE: store });
  const { port, hash } = new URL(app.address);
  const client = await connectClient(Number(port), hash.slice(1));
  const engine = { ...DEFAULT_INFERENCE_SETTINGS, type: 'openai', modelPath: server.chatEndpoint, apiModel: 'test' };
  await client.call('store.setMany', {
    'inference-settings': JSON.stringify(engine),
    'enabled-apps-setting': JSON.stringify(['InferenceSettingsScreen', 'TranslatorAppScreen', 'VoiceChatAppScreen']),
    'start-screen': 'history',
  });
  client.close();
  await app.openPage();
});

afterAll(async () => {
  await app.close();
  await server.close();
  await rm(store, { recursive: true, force: true });
});

function archiveOf(files: Record<string, Uint8Array>): Promise<Buffer> {
  const zip = new ZipFile();
  for (const [name, content] of Object.entries(files)) zip.addBuffer(Buffer.from(content), name);
  zip.end();
  return buffer(zip.outputStream);
}

const button = (name: string) => app.page.getByRole('button', { name, exact: true }).last();

it('language pairs are downloaded, typed text is translated, and chats can be translated', async () => {
  const { page } = app;
  await app.control('openRoute', 'TranslatorAppScreen', {});
  await button('Download Model').click();
  await page.getByRole('img', { name: 'Downloaded' }).waitFor();
  await page.getByPlaceholder('Enter text to translate').fill('ab. c');
  const translation = page.getByLabel('Translation', { exact: true });
  await expect.poll(() => translation.inputValue()).toMatch(/[abc]/);

  await page.getByRole('switch', { name: 'Automatically translate chats' }).click();
  await button('Download Model').click();
  await button('Download: German → English').waitFor({ state: 'detached' });
  // The text stays, although another language pair was installed.
  expect(await translation.inputValue()).toMatch(/[abc]/);
});

it('the user and the model each have their own language, and both texts are stored', async () => {
  const { page } = app;
  const translate = (pair: string, text: string) =>
    page.evaluate(([folder, sentence]) => veyraPhone.CTranslate2.translate_opusmt(folder, sentence), [
      `/documents/app-data/translator/${pair}`,
      text,
    ] as const);
  const question = await translate('de-en', 'ab c');
  const [first, second] = [await translate('en-de', 'c.'), await translate('en-de', 'ab')];

  server.willAnswer('c. ab');
  await page.reload();
  await button('Veyra').first().click();
  await page.getByPlaceholder('Type your message here').fill('ab c');
  await button('Send').click();
  const messages = page.getByRole('log');
  await messages.getByText('ab c', { exact: true }).waitFor();
  await messages.getByText(first).waitFor();
  expect(server.requests.at(-1)?.body.messages.at(-1).content).toContain(question);
  const sql = 'SELECT Message, DisplayMsg FROM ChatHistory ORDER BY Timestamp DESC LIMIT 2';
  const stored = () => page.evaluate((select) => veyraPhone.database.execute(select), sql);
  await expect.poll(stored).toMatchObject([
    {
      rows: [
        { Message: 'c. ab', DisplayMsg: `${first} ${second}` },
        { Message: question, DisplayMsg: 'ab c' },
      ],
    },
  ]);
});
