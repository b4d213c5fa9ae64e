/*
 * Tests the document library from storing and listing to processing, viewing and importing, along
 * with its settings and the reading of web pages. Most tests store documents through `store`, load
 * them with `open` and then compare the state of the library or viewer. The database and the alert
 * spy are shared by the whole file, so both are reset before each test. Tests that need vectors
 * install a small model first; others rely on its absence and expect an error.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { installEmbeddingModel } from '../../../../tests/support/embeddingModel.ts';
import { CACHES, LTM_PATH, PICKED_FILES, REFERENCES_APP_PATH } from '../../../config/folders.ts';
import { closeAllBeforeRestore } from '../../backup/closeBeforeRestore.ts';
import { Database } from '../../database/Database.ts';
import { wholeNumber } from '../../settings/typedValues.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { LinkImport } from './LinkImport.ts';
import { ReferenceLibrary } from './ReferenceLibrary.ts';
import { qualityOf, type ReferenceListItem } from './ReferenceListItem.ts';
import { ReferenceSettings } from './ReferenceSettings.ts';
import { readWebPage } from './readWebPage.ts';
import { ViewedDocument } from './ViewedDocument.ts';

const { REFERENCES } = await Database.getInstance();
const alerts = vi.spyOn(phone.alerts, 'show');

beforeEach(async () => {
  // Resetting drops the calls of earlier tests, on which the "exactly once" checks depend. It
  // drops the mocked answer too, so that is given again.
  alerts.mockReset().mockResolvedValue(1);
  await REFERENCES.deleteAllReferences();
  await phone.files.makeFolder(REFERENCES_APP_PATH);
});

/** `chunks` are texts, and whether they have a vector. Null is a missing summary. */
async function store(name: string, size: number, chunks: [string | null, boolean, number[]?][] = []): Promise<number> {
  // One "x" is one byte, so the file has exactly `size` bytes.
  await phone.files.writeText(`${REFERENCES_APP_PATH}/${name}`, 'x'.repeat(size));
  const document = await REFERENCES.insertReferenceDocument(name, name);
  const ids: number[] = [];
  for (const [content, embeddingsCreated, children = []] of chunks) {
    // Children are given as places in `chunks`, so they must stand before their summary. With [0,
    // 1] the summary gets the ids of the first two chunks; a missing child becomes null.
    const [left = null, right = null] = children.map((place) => ids[place] ?? null);
    const id = await REFERENCES.insertReferenceChunk(document, content, left, right);
    // The insertion takes no vector flag, so it is set in a second step.
    await REFERENCES.updateReferenceChunkContentById(id, content, embeddingsCreated);
    ids.push(id);
  }
  return document;
}

/**
 * Loads what is stored at this moment, so tests store their documents first.
 */
async function open(): Promise<ReferenceLibrary> {
  const library = new ReferenceLibrary();
  await library.init();
  return library;
}

const namesIn = (library: ReferenceLibrary) =>
  library.state.getState().documents?.map(({ originalFilename }) => originalFilename);

test('documents come with their size and quality, in the order asked for', async () => {
  // One chunk without a vector is enough to make the document 'poor'.
  await store('Tea%20time.txt', 20, [['a', false]]);
  await store('100%.txt', 30, [
    ['a', true],
    ['b', true],
    [null, false, [0, 1]],
  ]);
  // With no chunks there is nothing left to embed or summarise, so this one counts as 'good'.
  await store('lore.json', 10);
  const library = await open();
  const listed = library.state.getState().documents?.map((document) => [document.size, qualityOf(document)]);
  expect(listed).toEqual([
    [20, 'poor'],
    [30, 'basic'],
    [10, 'good'],
  ]);
  // The first press on a column sorts upwards, 10, 20, 30, and the second turns that round.
  library.handleSort('size');
  expect(namesIn(library)).toEqual(['lore.json', 'Tea%20time.txt', '100%.txt']);
  library.handleSort('size');
  // Loading again must keep the chosen order.
  await library.init();
  expect(namesIn(library)).toEqual(['100%.txt', 'Tea%20time.txt', 'lore.json']);
  // Another column starts upwards again. "lore.json" comes before "Tea%20time.txt" because case is
  // ignored; by character codes the capital T would come first.
  library.handleSort('originalFilename');
  expect(namesIn(library)).toEqual(['100%.txt', 'lore.json', 'Tea%20time.txt']);
});

test('all selected documents are processed, also when one is deleted meanwhile', async () => {
  await installEmbeddingModel([['tea']]);
  const ids: number[] = [];
  // Thirty chunks for each document make it likely that the first is still in work when the second
  // is deleted.
  for (const name of ['a.txt', 'b.txt', 'c.txt']) ids.push(await store(name, 1, Array(30).fill(['tea', false])));
  const library = await open();
  for (const document of library.state.getState().documents ?? []) library.selectReference(document);
  const run = library.processSelected();
  await vi.waitFor(() => expect(library.state.getState().processing?.status).toMatch('Generating embeddings'));
  expect(library.state.getState().processing?.id).toBe(ids[0]);
  // Deleted directly in the database and not through the library, which therefore finds out only
  // while it works through its selection.
  await REFERENCES.deleteReferenceById(ids[1] ?? 0);
  await run;
  const { documents, processing, selectedIds } = library.state.getState();
  expect(documents?.map((document) => [document.id, qualityOf(document)])).toEqual([
    [ids[0], 'good'],
    [ids[2], 'good'],
  ]);
  // The selection still holds the deleted id, as nothing told the library to drop it.
  expect([processing, selectedIds]).toEqual([null, ids]);
});

test('without the model, processing several documents fails once', async () => {
  // Takes away the folder of the model, which an earlier test may have filled.
  await phone.files.delete(LTM_PATH);
  for (const name of ['a.txt', 'b.txt']) await store(name, 1, [['tea', false]]);
  const library = await open();
  for (const document of library.state.getState().documents ?? []) library.selectReference(document);
  await library.processSelected();
  // Two documents were selected, yet the missing model is told once and not for each of them.
  expect(alerts).toHaveBeenCalledExactlyOnceWith('Error', expect.stringContaining('Embedding model not found'));
});

test('a press opens and selects; what is selected can be talked about', async () => {
  const first = await store('a.json', 1);
  const second = await store('b.json', 1);
  const library = await open();
  const press = (id: number) => {
    const document = library.state.getState().documents?.find((one) => one.id === id);
    if (document) library.selectReference(document);
  };
  // The selection goes from [second] to [second, first] and, with the third press, to [first].
  // That press still expands the document it deselects.
  press(second);
  press(first);
  press(second);
  expect(library.state.getState()).toMatchObject({ expandedId: second, selectedIds: [first] });
  // Selects the second document again, now behind the first, which is the order expected in
  // `referenceIds`.
  press(second);
  expect(await library.startChat()).toMatchObject({
    referenceIds: [first, second],
    character: { id: 'veyra', charCard: { data: { description: expect.stringContaining('subject matter expert') } } },
  });
});

test('the copy of a picked file is deleted when its text is stored', async () => {
  // Lies in the folder for picked copies. The text is stored elsewhere, so this file is no longer
  // needed after the import.
  const uri = `file://${PICKED_FILES}/diary.txt`;
  await phone.files.makeFolder(PICKED_FILES);
  await phone.files.writeText(uri, 'Dear diary');
  const files = [{ name: 'diary.txt', uri, size: 10 }];
  vi.spyOn(phone.documents, 'pick').mockResolvedValueOnce({ cancelled: false, files });
  const library = await open();
  await library.pickDoc();
  expect(library.state.getState().documents).toHaveLength(1);
  expect(await phone.files.exists(uri)).toBe(false);
});

test('a file that can not be read is told and leaves nothing', async () => {
  // The file exists and can be read as text, so it is the format that gets it refused.
  const path = `${CACHES}/song.mp3`;
  await phone.files.writeText(path, 'la');
  vi.spyOn(phone.documents, 'pick').mockResolvedValueOnce({
    cancelled: false,
    files: [{ name: 'song.mp3', uri: path, size: 2 }],
  });
  const library = await open();
  await library.pickDoc();
  const message = 'There was an error picking the document: Unsupported document format.';
  expect(alerts).toHaveBeenCalledExactlyOnceWith('Error', message);
  // No half-made document may stay in the list, and the status must be cleared after a failure
  // too.
  expect(library.state.getState()).toMatchObject({ documents: [], status: null });
});

test('who goes back while a file is read still hears that it failed', async () => {
  const library = await open();
  vi.spyOn(phone.documents, 'pick').mockImplementationOnce(async () => {
    // Stops the waiting while the picker is still open. The file it then returns was not written
    // by this test, so the reading fails after the user has left.
    library.stopWaiting();
    return { cancelled: false, files: [{ name: 'none.txt', uri: `${CACHES}/none.txt`, size: 2 }] };
  });
  await library.pickDoc();
  expect(alerts).toHaveBeenCalledExactlyOnceWith('Error', expect.stringMatching('picking the document: '));
});

// The six chunks form a tree: three texts, two summaries above them and a top summary that is
// still missing.
test('the viewer shows a text below its summaries', async () => {
  const id = await store('tree.txt', 1, [
    ['a', true],
    ['b', true],
    ['c', true],
    ['ab', true, [0, 1]],
    ['c', true, [2]],
    [null, false, [3, 4]],
  ]);
  const [doc] = (await open()).state.getState().documents ?? [];
  if (!doc) throw new Error(`${id} is missing`);
  const viewed = ViewedDocument.open(doc);
  await viewed.init();
  const { levels, quality } = viewed.state.getState();
  // Texts without children are on level 0. "ab" and the second "c" have children there and so are
  // on level 1. The top chunk has null content and is left out, so there is no third level.
  expect(levels.map((chunks) => chunks.map(({ content }) => content))).toEqual([
    ['a', 'b', 'c'],
    ['ab', 'c'],
  ]);
  // The chunks with content have vectors, but the missing top summary keeps the quality below
  // 'good'.
  expect(quality).toBe('basic');
  // No model is installed.
  const run = viewed.process();
  // Opening it again shows the running process.
  expect(ViewedDocument.open(doc)).toBe(viewed);
  // The second call joins the run in progress, which is why the single failure gives a single
  // alert.
  await Promise.all([run, viewed.process()]);
  expect(alerts).toHaveBeenCalledExactlyOnceWith('Error', expect.stringContaining('Embedding model not found'));
  expect(viewed.state.getState().status).toBeNull();
});

test('whoever deletes a document in the middle of its processing hears no more of it', async () => {
  await installEmbeddingModel([['tea']]);
  // Two hundred chunks leave enough work for the deletion to fall in the middle of it.
  const id = await store('long.txt', 1, Array(200).fill(['tea', false]));
  const library = await open();
  const viewed = ViewedDocument.open(library.state.getState().documents?.[0] as ReferenceListItem);
  const run = viewed.process();
  await vi.waitFor(() => expect(viewed.state.getState().status).toMatch('Generating embeddings'));
  await library.deleteDoc(id);
  await run;
  // The only alert is the question before deleting. Stopping the run makes `process` give false
  // without an error message.
  expect(alerts).toHaveBeenCalledExactlyOnceWith('Delete Document', expect.any(String), expect.any(Array));
});

test('before a backup takes its place nothing more is made of a document, and later all of it', async () => {
  await installEmbeddingModel([['tea']]);
  const id = await store('long.txt', 1, Array(200).fill(['tea', false]));
  const viewed = ViewedDocument.open((await open()).state.getState().documents?.[0] as ReferenceListItem);
  const { REFERENCES } = await Database.getInstance();
  // Counts the chunks that still lack a vector, to show whether work goes on.
  const left = () => REFERENCES.countChunksWithoutEmbeddingsForReferenceDocumentId(id);
  const run = viewed.process();
  await vi.waitFor(() => expect(viewed.state.getState().status).toMatch('Generating embeddings'));
  // Runs the callback that the viewer registered, which marks it as stopped and hands over the
  // promise of its work.
  await closeAllBeforeRestore();
  const leftThen = await left();
  // Proves that the run was cut short; had it finished, the comparison below would show nothing.
  expect(leftThen).toBeGreaterThan(0);
  await run;
  expect(await left()).toBe(leftThen);
  // A new run clears the stop mark and takes up the chunks that are left.
  await viewed.process();
  expect(await left()).toBe(0);
});

test('who goes back waits no longer for a page', async () => {
  // A page that never arrives: the promise settles only by rejecting when its signal is aborted.
  const never = (_: string, { signal }: { signal?: AbortSignal } = {}) =>
    new Promise<string>((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)));
  const read = vi.spyOn(phone.pages, 'read').mockImplementation(never);
  const library = await open();
  const links = new LinkImport(library);
  links.state.setState({ link: 'HTTP://slow.example' });
  const adding = links.addLink();
  // Going back has to happen after the reading began, or there would be no request to abort.
  await vi.waitFor(() => expect(read).toHaveBeenCalled());
  library.stopWaiting();
  await adding;
  expect(library.state.getState().status).toBeNull();
  // An abort by the user is not an error, so nothing is told.
  expect(alerts).not.toHaveBeenCalled();
});

test('who adds the address of a file learns where files are added', async () => {
  vi.spyOn(phone.pages, 'read').mockRejectedValueOnce(new Error('example.org gives a file, not a page'));
  const links = new LinkImport(await open());
  links.state.setState({ link: 'https://example.org/paper.pdf' });
  await links.addLink();
  expect(alerts).toHaveBeenCalledExactlyOnceWith('Error', expect.stringContaining('press "Add Document"'));
});

// Leading digits count and the rest is dropped, so "3.9" gives 3 without rounding. The minimum is
// checked on the parsed number, while empty text gives no number at all.
test.each([
  ['3.9', { value: 3 }],
  ['5x', { value: 5 }],
  ['0', { error: 'Must be at least 1' }],
  ['-2', { error: 'Must be at least 1' }],
  ['', { error: 'Invalid number' }],
])('"%s" typed for a number from 1 on gives %j', (text, result) => {
  expect(wholeNumber(1)(text)).toEqual(result);
});

test('a setting is stored as typed, unless something is wrong with it', async () => {
  const settings = new ReferenceSettings();
  // Zero is below the minimum of 1 for injections but allowed as a threshold, and an empty prefix
  // is a valid value.
  settings.change({ maxInjections: '0', summaryThreshold: '0', prefix: '' });
  const { REFERENCE_MAX_INJECTIONS, REFERENCE_SUMMARY_THRESHOLD, REFERENCE_INJECT_PREFIX } = UserSettingKey;
  // `change` does not wait for storing, so the test polls until the prefix has arrived.
  await vi.waitFor(async () => expect(await UserSettingsService.getSetting(REFERENCE_INJECT_PREFIX)).toBe(''));
  const { values, errors } = settings.state.getState();
  // The refused text stays in the form beside its error, so the user can correct it. The stored
  // value is still 1.
  expect([values.maxInjections, errors]).toEqual(['0', { maxInjections: 'Must be at least 1' }]);
  expect(await UserSettingsService.getSetting(REFERENCE_MAX_INJECTIONS)).toBe(1);
  expect(await UserSettingsService.getSetting(REFERENCE_SUMMARY_THRESHOLD)).toBe(0);
});

test.each([
  ['<title>Tea &amp; Cake</title>', 'Tea  Cake'],
  [`<title>${'a'.repeat(50)}</title>`, 'a'.repeat(50)],
  [`<title>${'a'.repeat(51)}</title>`, 'unamed-webpage'],
  ['<title>Τσάι — чай</title>', 'Τσάι  чай'],
  ['<title>—</title>', 'unamed-webpage'],
  ['', 'httptea'],
  ['<title>../../etc/passwd</title>', 'etcpasswd'],
])('the page %s is named "%s"', (head, name) => {
  expect(readWebPage({ html: `<head>${head}</head><body>a</body>`, link: 'http://tea', stripHtml: true }).name).toBe(
    name,
  );
});

test('of a page its text stays, or its elements without scripts', () => {
  const html =
    '<body onload="a()"><h1 style="x">Tea</h1>\n \n<script>b()</script><p onclick="c()">Stir <b>it</b></p></body>';
  const read = (stripHtml: boolean) => readWebPage({ html, link: 'http://tea', stripHtml }).content;
  expect(read(true)).toBe('Tea\nStir it');
  // The line break before the closing p is the one put after the b element. The blank lines around
  // the removed script have shrunk to one break. The `onload` of the body does not show, as only
  // its inner HTML is returned.
  expect(read(false)).toBe('<h1>Tea</h1>\n<p>Stir <b>it</b>\n</p>');
});
