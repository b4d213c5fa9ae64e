/*
 * Adds documents of several kinds through the page and checks what is stored and what the language
 * model gets to read. All tests share one app, one AI server and one folder, and they build on
 * each other: the first expects an empty list, and the last relies on its book being the newest
 * document. The page does the user's part, while `remote` lets the test process run the app's own
 * services on the same data. After such direct access the page is reloaded before it is used
 * again.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { REFERENCES_APP_PATH } from '../app/config/folders.ts';
import { Database } from '../app/services/database/Database.ts';
import { BgeM3EmbeddingService } from '../app/services/memory/BgeM3EmbeddingService.ts';
import { ReferenceService } from '../app/services/references/ReferenceService.ts';
import { UserSettingsService } from '../app/services/settings/UserSettingsService.ts';
import { phone } from '../phone/ports/phone.ts';
import { RunningApp } from './support/app.ts';
import { localServer } from './support/localServer.ts';
import { installMemoryModels } from './support/memoryModels.ts';
import { OpenAiServer } from './support/openAiServer.ts';
import { RemotePhone } from './support/RemotePhone.ts';

let app: RunningApp;
let server: OpenAiServer;
/** Calls the device while no page is open. */
let remote: RemotePhone;
let folder: string;
/**
 * Uncaught errors of the page. The check after each test also empties the list, so an error counts
 * against one test only.
 */
const troubles: string[] = [];

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'veyra-documents-'));
  server = await OpenAiServer.start();
  app = await RunningApp.withoutPage();
  remote = new RemotePhone(app);
  await remote.connect();
  await installMemoryModels([['dog', 'puppy'], ['piano']]);
  await phone.files.makeFolder(REFERENCES_APP_PATH);
  const [local] = await UserSettingsService.getInferenceSettings();
  if (!local) throw new Error('No engine');
  const cloud = { ...local, type: 'openai', modelPath: server.chatEndpoint, apiModel: 'test' } as const;
  await UserSettingsService.saveInferenceSettings(cloud);
  await phone.store.setMany({
    'enabled-apps-setting': JSON.stringify(['LongTermMemoryScreen', 'ReferencesAppScreen']),
    'start-screen': 'history',
  });
  // The page opens only now, so that its first start already finds the engine, the enabled apps
  // and the start screen stored above.
  await app.openPage();
  app.page.on('pageerror', ({ message }) => troubles.push(message));
});
afterAll(async () => {
  await app.close();
  await server.close();
  await rm(folder, { recursive: true, force: true });
});
afterEach(() => expect(troubles.splice(0)).toEqual([]));

const button = (name: string | RegExp) => app.page.getByRole('button', { name }).first();
const row = (name: string) => app.page.getByRole('checkbox', { name });
/**
 * Exact, because the inexact search ignores case and accepts parts of a text: waiting for `GOOD`
 * would already be satisfied by `Good`.
 */
const sees = (text: string) => app.page.getByText(text, { exact: true }).first().waitFor();

async function openReferences(): Promise<void> {
  await app.page.getByRole('button').first().waitFor();
  await app.control('openRoute', 'ReferencesAppScreen');
  await button('Add Document').waitFor();
}

/** Without a text, the existing file is used. */
async function add(name: string, text?: string): Promise<void> {
  if (text !== undefined) await writeFile(join(folder, name), text);
  // The wait begins before the click, or the event could pass unnoticed.
  const choosing = app.page.waitForEvent('filechooser');
  await button('Add Document').click();
  await (await choosing).setFiles(join(folder, name));
  await row(name).waitFor();
}

it('a text can be added as a document with good quality', async () => {
  await openReferences();
  await sees('You have no documents yet. Upload a TXT, PDF, or ePub to get started.');
  await add('notes.txt', 'puppy '.repeat(150));
  await row('notes.txt').click();
  await sees('Poor');
  await button('Process Document(s)').click();
  await button('Start Chat').waitFor();
  await sees('Good');
  // Without `exact`, this name would also match the button `Process Document(s)`.
  await app.page.getByRole('button', { name: 'Process Document', exact: true }).click();
  await sees('GOOD');
  await sees('Level 2');
  await sees('2 chunks');
  await button('Save').click();

  await remote.connect();
  const { REFERENCES } = await Database.getInstance();
  // 150 times the six characters of `puppy ` make 900, so the text was stored whole, with its last
  // space.
  expect(await phone.files.readText(`${REFERENCES_APP_PATH}/notes.txt.txt`)).toHaveLength(900);
  const chunks = await REFERENCES.getAllReferenceChunks();
  // The length of the third chunk is left open, but a chunk without content would fail, because
  // `undefined` is not a number.
  expect(chunks.map(({ content, embeddingsCreated }) => [content?.length, embeddingsCreated])).toEqual([
    [900, true],
    [234, true],
    [expect.any(Number), true],
  ]);
  await app.page.reload();
});

it('a web page becomes a document', async () => {
  const { url } = await localServer((_, response) => {
    response.setHeader('content-type', 'text/html');
    response.end('<title>Tea &amp; Cake</title><script>0</script><p>Stir the tea.</p><p>Eat the cake.</p>');
  });
  await openReferences();
  await button('Add Link').click();
  await app.page.getByRole('textbox', { name: 'Add Link' }).fill(url);
  await button('Read Webpage').click();
  await row('Tea Cake.html').waitFor();
  await remote.connect();
  // The `&` is dropped from the title but both spaces around it stay, hence two in the file name.
  // The search for the row above needs only one, because it treats a run of spaces as one. The
  // script's text is gone, and each paragraph has its own line.
  expect(await phone.files.readText(`${REFERENCES_APP_PATH}/Tea  Cake.html.txt`)).toBe('Stir the tea.\nEat the cake.');
  await app.page.reload();
});

it("a lorebook entry is used once, and endless patterns don't block the chat", async () => {
  const entry = (uid: number, key: string, content: string) => ({
    uid,
    key: [key],
    keysecondary: [],
    content,
    group: '',
  });
  // Nested repetition makes a failing match explode: 40 letters `a` can be split into groups in
  // 2^39 ways, and a backtracking engine tries them all before it gives up at the `!`. The index
  // makes each of the 300 patterns different.
  const endless = Array.from({ length: 300 }, (_, index) => entry(index + 1, `/^(a+)+${index}$/i`, 'Never found.'));
  const entries = [entry(0, '/dragons?/i', 'Dragons sleep.'), ...endless];
  await openReferences();
  await add('Lair.JSON', JSON.stringify({ entries }));
  await row('Lair.JSON').click();
  await button('Start Chat').click();
  const field = app.page.getByPlaceholder('Type your message here');
  await field.waitFor();
  // Sends a text and returns the last message that the server received, including anything the app
  // added to it. The number of earlier requests makes each answer unique, so the wait can't end at
  // an older answer.
  const say = async (text: string) => {
    const { length } = server.requests;
    server.willAnswer(`Answer ${length}`);
    await field.fill(text);
    await button('Send').click();
    await sees(`Answer ${length}`);
    return server.requests.at(-1)?.body.messages.at(-1).content as string;
  };
  // Only the last letter doesn't fit.
  const sent = Date.now();
  expect(await say(`${'a'.repeat(40)}!`)).toBe(`${'a'.repeat(40)}!`);
  expect(Date.now() - sent).toBeLessThan(20_000);
  expect(await say('A DRAGON!')).toContain('[Related information: Dragons sleep.]');
  // The pattern matches here as well, but the entry was already used for the previous message, so
  // the text must arrive unchanged.
  expect(await say('Another DRAGON!')).toBe('Another DRAGON!');
});

it('a character knows the text on page 300 of an attached book', async () => {
  const pages = Array.from({ length: 310 }, (_, index) =>
    index === 299 ? 'The puppy on the pier is called Basil.' : 'Nothing happened on this quiet day. '.repeat(20),
  );
  const paper = await app.page.context().newPage();
  // Each paragraph ends its printed page, so index 299 becomes page 300.
  await paper.setContent(pages.map((text) => `<p style="break-after: page">${text}</p>`).join(''));
  await paper.pdf({ path: join(folder, 'diary.pdf') });
  await paper.close();
  await app.page.reload();
  await openReferences();
  await add('diary.pdf');
  await remote.connect();
  const embeddings = await BgeM3EmbeddingService.createInstance();
  // The diary was added last, so the last entry is taken. The default keeps an empty list from
  // failing in the destructuring.
  const [{ id } = { id: 0 }] = (await (await Database.getInstance()).REFERENCES.getAllReferenceDocs()).slice(-1);
  await ReferenceService.processTextEmbeddings(id, embeddings);
  await embeddings.dispose();

  await app.page.reload();
  await button('Veyra').click();
  await button('Chat actions').click();
  await button('Reference').click();
  await button('diary.pdf').click();
  server.willAnswer('Basil.');
  await app.page.getByPlaceholder('Type your message here').fill('What is the name of that puppy?');
  await button('Send').click();
  await sees('Basil.');
  // The server would answer `Basil.` in any case. Only the request proves that the sentence was
  // found in the book and given to the model.
  expect(JSON.stringify(server.requests.at(-1)?.body.messages)).toContain('The puppy on the pier is called Basil.');
});
