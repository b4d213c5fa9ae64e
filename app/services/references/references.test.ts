/*
 * Follows documents and lorebooks through `ReferenceService`: adding them, cutting them into
 * chunks, giving these vectors, summarising them and finding passages for a question. The tests
 * share one database and one embedding service, so the references are deleted before each test. A
 * question goes through `Reader`, which plays the chat and keeps what it was given. Several tests
 * also look at the folders themselves, since files and database rows have to appear and vanish
 * together.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { installMemoryModels } from '../../../tests/support/memoryModels.ts';
import {
  REFERENCES_APP_PATH,
  SESSIONS_LOCAL_FILE_PATH_BASE,
  TASK_MGR_COMPLETED_PATH,
  TASK_MGR_PENDING_PATH,
} from '../../config/folders.ts';
import { Database } from '../database/Database.ts';
import { BgeM3EmbeddingService } from '../memory/BgeM3EmbeddingService.ts';
import { digestTaskId } from './digest/digestTasks.ts';
import { cutIntoChunks } from './importing/cutIntoChunks.ts';
import { ReferenceService } from './ReferenceService.ts';

let database: Database;
let embeddings: BgeM3EmbeddingService;

beforeAll(async () => {
  database = await Database.getInstance();
  await installMemoryModels([['dragon', 'dragons'], ['harbour'], ['cake']]);
  embeddings = await BgeM3EmbeddingService.createInstance();
});

// Some tests expect empty tables and folders, so nothing may remain from the test before.
beforeEach(async () => {
  for (const { id } of await database.REFERENCES.getAllReferenceDocs()) await ReferenceService.deleteReference(id);
});

/** A chat whose model remembers all passages until `known` is cleared. */
class Reader {
  known = '';
  fill = (text: string) => text.replaceAll('{{user}}', 'Ann');
  hasInContext = (text: string) => this.known.includes(text);

  /**
   * Passes itself as the chat, so the service can ask through `hasInContext` what the model still
   * has before it. What was found is added to `known`; null means that nothing was found and
   * leaves `known` as it was.
   */
  async ask(chat: ReferenceService, question: string): Promise<string[] | null> {
    const passages = await chat.getContext(question, this);
    const texts = passages?.map(({ content }) => content) ?? null;
    this.known += texts?.join('\n') ?? '';
    return texts;
  }
}
const filesLeft = async () => (await phone.files.list(REFERENCES_APP_PATH)).map(({ name }) => name);
const chunksOf = (id: number) => database.REFERENCES.getAllReferenceChunksByReferenceDocumentId(id);
const process = (id: number) => ReferenceService.processTextEmbeddings(id, embeddings);

async function digest(id: number): Promise<void> {
  // The body is empty on purpose: each call does a share of the work, and the loop ends with the
  // first one that returns false. A digest that never finishes would hang the test here.
  while (await ReferenceService.runDigestProcess(id, true, undefined, 1000));
}

async function addLorebook(fileName: string, entries: object[]): Promise<number> {
  // The random name lets a test add two lorebooks under the same `fileName`.
  const file = `/caches/${crypto.randomUUID()}.json`;
  // The entry is spread last, so a test can override any of these defaults.
  const whole = entries.map((entry, uid) => ({ uid, keysecondary: [], group: '', ...entry }));
  // Spreading the array into an object gives entries with the keys "0", "1" and so on.
  await phone.files.writeText(file, JSON.stringify({ entries: { ...whole } }));
  return ReferenceService.addDocumentFromUri(`file://${file}`, fileName);
}

// Each row holds a text, the ranges of its leaves and the children of its parents. Children are
// places in the whole list, where leaves come first: with three leaves, 3 and 4 are the first two
// parents, and [3, 4] is the root above them. A lone chunk needs no parent, and a node without a
// partner gets a parent of its own, as [2] shows. In the last row the ends 1201, 2402 and 3603
// each fall just behind a line break.
test.each([
  ['', [], []],
  ['a'.repeat(600), [[0, 600]], []],
  [
    'a'.repeat(667),
    [
      [0, 667],
      [666, 667],
    ],
    [[0, 1]],
  ],
  [
    'a'.repeat(2002),
    [
      [0, 2002],
      [1334, 2002],
      [2000, 2002],
    ],
    [[0, 1], [2], [3, 4]],
  ],
  [
    `${'a'.repeat(1200)}\n`.repeat(3),
    [
      [0, 1201],
      [800, 2402],
      [1868, 3603],
      [3024, 3603],
    ],
    [
      [0, 1],
      [2, 3],
      [4, 5],
    ],
  ],
])('texts overlap, and end with a line where they can (%#)', (text, ranges, parents) => {
  const chunks = cutIntoChunks(text);
  const leaves = chunks.filter(({ children }) => !children.length);
  expect(leaves.map(({ content }) => content)).toEqual(ranges.map(([start, end]) => text.slice(start, end)));
  // Parents have no text when a document is cut. It is the digest that fills them with summaries.
  expect(chunks.slice(leaves.length)).toEqual(parents.map((children) => ({ content: null, children })));
});

test('a document gets vectors and summaries, up to one of the whole', async () => {
  // Three chunks: the third one has no partner.
  const id = await ReferenceService.addDocumentFromText('notes.txt', 'dragon '.repeat(286));
  expect(await filesLeft()).toEqual(['notes.txt.txt']);
  // The text has 286 × 7 = 2,002 characters, which gives three leaves, two parents and a root.
  expect(await chunksOf(id)).toHaveLength(6);
  expect(await ReferenceService.getReferenceOverallSummary(id)).toBeNull();

  // A callback that returns false stops the work before any vector is stored. The count is 3, not
  // 6, because the parents have no text yet that could get one.
  expect(await ReferenceService.processTextEmbeddings(id, embeddings, () => false)).toBe(false);
  expect(await database.REFERENCES.countChunksWithoutEmbeddingsForReferenceDocumentId(id)).toBe(3);
  expect(await process(id)).toBe(true);
  expect(await database.REFERENCES.countChunksWithoutEmbeddingsForReferenceDocumentId(id)).toBe(0);

  expect(await ReferenceService.runDigestProcess(id, false)).toBe(true);
  // The one task of the first call is still waiting, so a second call adds nothing to the queue.
  expect(await ReferenceService.runDigestProcess(id, false)).toBe(false);
  expect(await ReferenceService.getQueuedTasks()).toHaveLength(1);
  await digest(id);
  // This covers the parents too: a summary gets a vector just like a passage.
  expect((await chunksOf(id)).every(({ content, embeddingsCreated }) => content && embeddingsCreated)).toBe(true);
  expect(await ReferenceService.getReferenceOverallSummary(id)).toMatch(/^dragon/);
  expect(await phone.files.list(TASK_MGR_COMPLETED_PATH)).toEqual([]);

  const short = await ReferenceService.addDocumentFromText('short', 'Cake.');
  // A text of one chunk has no parent, so the chunk itself serves as the summary.
  expect(await ReferenceService.getReferenceOverallSummary(short)).toBe('Cake.');
});

test('a summary without a result counts as failed, and the digest ends', async () => {
  const id = await ReferenceService.addDocumentFromText('notes', 'a'.repeat(700));
  // 700 characters make two leaves and, in third place, the root above them.
  const [, , root] = await chunksOf(id);
  const task = digestTaskId(id, root?.id ?? 0);
  // Puts a finished task without a result where the digest looks for the root's summary. The
  // digest must accept this as a failure, leave the content null and come to an end, not ask again
  // forever.
  await phone.files.writeText(
    `${TASK_MGR_COMPLETED_PATH}/${task}`,
    JSON.stringify({ type: 'summarise', inputJSON: '{}' }),
  );
  await digest(id);
  expect(await database.REFERENCES.findReferenceChunkById(root?.id ?? 0)).toMatchObject({ content: null });
  await ReferenceService.deleteReference(id);
  // The failed task's file belongs to the document and goes with it.
  expect(await phone.files.exists(`/documents/task-manager/error/${task}`)).toBe(false);
});

test('a chat gets each passage once while the model has it before it, the nearest first', async () => {
  const filler = 'Nothing of interest happened on that day. '.repeat(40);
  const text = `${filler}\nThe harbour was closed.\n${filler}\nA dragon sleeps below the harbour.\n${filler}`;
  const id = await ReferenceService.addDocumentFromText('chronicle', text);
  await process(id);
  const chat = await ReferenceService.createInstance(embeddings, [id]);
  const reader = new Reader();
  const ask = () => reader.ask(chat, 'Where does the dragon sleep?');
  const found = await ask();
  expect(found).toEqual([expect.stringContaining('A dragon sleeps')]);
  // The passage is now in `known`, so it isn't given a second time. Once `known` is cleared, it
  // comes back.
  expect(await ask()).not.toEqual(found);
  reader.known = '';
  expect(await ask()).toEqual(found);
  // As if its end had been cut off.
  reader.known = found?.[0]?.slice(0, 300) ?? '';
  // The first 300 characters are enough for a passage to count as known, so one that was shortened
  // at its end isn't repeated.
  expect(await ask()).not.toEqual(found);
});

/**
 * It mentions the harbour, as both questions below do, but answers neither. The long diary thus
 * competes with the two short documents.
 */
const QUIET = 'Nothing of interest happened in the harbour on that day. '.repeat(20);

test.each([
  ['no document', []],
  ['only the long document', [0]],
  ['every document', [0, 1, 2]],
])('the passage that answers comes first, whichever document it stands in, when %s is processed', async (_, places) => {
  const ids: number[] = [];
  for (const [name, text] of [
    ['diary', `${QUIET}\n`.repeat(12)],
    ['menu', 'The harbour inn serves dragon soup and lentil cake.'],
    ['rules', 'The harbour master closes the gate of the harbour at nine.'],
  ] as const) {
    ids.push(await ReferenceService.addDocumentFromText(name, text));
  }
  // The documents left out here have no vectors, so their passages have to hold their own by their
  // words against those that have some.
  for (const place of places) await process(ids[place] ?? 0);
  const ask = async (question: string) =>
    (await new Reader().ask(await ReferenceService.createInstance(embeddings, [...ids]), question))?.[0];
  expect(await ask('What does the harbour inn serve?')).toMatch(/lentil/);
  expect(await ask('When does the harbour master close the gate?')).toMatch(/at nine/);
});

test('one sentence of a long chapter is found, however many summaries are nearer', async () => {
  const days = Array.from({ length: 13 }, (_, day) => `A dragon on day ${day}. ${QUIET}`);
  // Only the twelfth of 13 days has the answer. Each day speaks of a dragon, and so may the
  // summaries that the digest builds above them.
  days[11] += ' The lighthouse keeper feeds the dragon with almonds.';
  const id = await ReferenceService.addDocumentFromText('chapter', days.join('\n'));
  await process(id);
  await digest(id);
  const chat = await ReferenceService.createInstance(embeddings, [id]);
  const found = await new Reader().ask(chat, 'What does the lighthouse keeper feed the dragon with?');
  // Exactly one passage is expected, and it has to be the one with the sentence itself.
  expect(found).toEqual([expect.stringContaining('almonds')]);
});

test('of a document without vectors its words are found', async () => {
  const id = await ReferenceService.addDocumentFromText('rules', 'The harbour is closed at night.');
  const chat = await ReferenceService.createInstance(embeddings, [id]);
  const reader = new Reader();
  // The question shares only "is" with the text, and so common a word must not count as a find.
  expect(await reader.ask(chat, 'Is there cake?')).toBeNull();
  expect(await reader.ask(chat, 'When is the harbour open?')).toEqual(['The harbour is closed at night.']);
});

test('a document whose vectors are lost is found by its words, and can be processed again', async () => {
  const id = await ReferenceService.addDocumentFromText('rules', 'The harbour is closed at night.');
  await process(id);
  const isProcessed = async () => (await database.REFERENCES.getAllProcessedReferenceDocs())[0]?.embeddingsCreated;
  await digest(id);
  expect(await isProcessed()).toBe(true);
  // Only the file goes; the database still says that the document has its vectors.
  await phone.files.delete(`${REFERENCES_APP_PATH}/${id}.vvdb`);
  const chat = await ReferenceService.createInstance(embeddings, []);
  await chat.addLorebook(id);
  // The flag may change after `addLorebook` has returned, so the test waits for it. With the flag
  // cleared, the document can be processed again.
  await vi.waitFor(async () => expect(await isProcessed()).toBe(false));
  expect(await new Reader().ask(chat, 'When is the harbour open?')).toEqual(['The harbour is closed at night.']);
  await process(id);
  expect(await isProcessed()).toBe(true);
});

test('entries of a lorebook speak of those who chat, passages of a document stay as they are', async () => {
  const lore = await addLorebook('a.json', [{ keys: ['dragon'], content: "{{user}}'s dragon sleeps." }]);
  const text = await ReferenceService.addDocumentFromText('b', 'The harbour of {{user}}.');
  const chat = await ReferenceService.createInstance(embeddings, [lore, text]);
  const reader = new Reader();
  // The entry passes through the reader's `fill`, which puts "Ann" in place of the name. In the
  // document the same mark is ordinary text and has to stay.
  expect(await reader.ask(chat, 'A dragon!')).toEqual(["Ann's dragon sleeps."]);
  expect(await reader.ask(chat, 'The harbour?')).toEqual(['The harbour of {{user}}.']);
});

test('a text is found as it was last edited, and can be cut anew', async () => {
  const id = await ReferenceService.addDocumentFromText('menu', 'Dragon soup.');
  await process(id);
  const [chunk] = await chunksOf(id);
  const chat = await ReferenceService.createInstance(embeddings, [id]);
  // The edit replaces the text and its vector together: afterwards "cake" finds the chunk, and
  // "dragon" no longer does.
  await chat.updateLorebookChunk(id, chunk?.id ?? 0, 'Cake.');
  const ask = async (question: string) =>
    new Reader().ask(await ReferenceService.createInstance(embeddings, [id]), question);
  expect(await ask('Is there cake?')).toEqual(['Cake.']);
  expect(await ask('Is there dragon?')).toBeNull();
  // Cuts the stored file again, which the edit didn't touch. The old text returns and the edited
  // one is lost, so new vectors are needed.
  await ReferenceService.chunkDocument(id);
  await process(id);
  expect(await ask('Is there dragon?')).toEqual(['Dragon soup.']);
});

test('lorebooks of all spellings come before documents, as many entries as are used', async () => {
  // A key between slashes is a regular expression with its flags. The plain key of the second book
  // has to match "DRAGON" as well.
  const first = await addLorebook('Dragons.JSON', [{ keys: ['/dragons?/i'], content: 'Dragons sleep.' }]);
  const second = await addLorebook('Dragons.JSON', [{ keys: ['dragon'], content: 'Dragons dream.' }]);
  const text = await ReferenceService.addDocumentFromText('about json', 'No lorebook.');
  // A name that is taken gets a number. "about json" has no such extension and is stored as a
  // document, with ".txt" added.
  expect(await filesLeft()).toEqual(['about json.txt', 'Dragons (2).JSON', 'Dragons.JSON'].sort());
  const chat = await ReferenceService.createInstance(embeddings, [first, text]);
  await chat.addLorebook(second);
  const reader = new Reader();
  const ask = () => reader.ask(chat, 'A DRAGON!');
  // The calls run one after another, so each sees what the one before added to `known`. Each gives
  // one entry, and the third finds none left.
  expect([await ask(), await ask(), await ask()]).toEqual([['Dragons sleep.'], ['Dragons dream.'], null]);
});

test('no file stays of what was not stored, or was deleted', async () => {
  const name = '../../a/b';
  // Both are added at the same moment under one name, and still neither may overwrite the other.
  // Slashes in the name become underscores, so it can't point to another folder.
  const [first, second] = await Promise.all(
    ['one', 'two'].map((text) => ReferenceService.addDocumentFromText(name, text)),
  );
  expect(await filesLeft()).toEqual(['.._.._a_b (2).txt', '.._.._a_b.txt']);
  await ReferenceService.deleteReference(first ?? 0);
  expect((await chunksOf(second ?? 0)).map(({ content }) => content)).toEqual(['two']);

  // The database refuses the new document after its file was written, and the attempt to delete
  // that file fails as well. "half.txt" therefore stays, though no document owns it.
  const batch = vi.spyOn(phone.database, 'batch').mockRejectedValueOnce(new Error('No space left'));
  // As if the app were killed now.
  const clean = vi.spyOn(phone.files, 'delete').mockRejectedValueOnce(new Error('killed'));
  await expect(ReferenceService.addDocumentFromText('half', 'text')).rejects.toThrow('No space left');
  expect(await filesLeft()).toContain('half.txt');
  batch.mockRestore();
  clean.mockRestore();
  // An engine has read the document for a chat.
  await phone.files.writeText(`${SESSIONS_LOCAL_FILE_PATH_BASE}/chat`, 'two');
  await ReferenceService.deleteReference(second ?? 0);
  // Deleting another document also sweeps up the orphaned "half.txt", and the session file made
  // from the text is gone too.
  expect(await filesLeft()).toEqual([]);
  expect(await phone.files.list(SESSIONS_LOCAL_FILE_PATH_BASE)).toEqual([]);
  expect(await database.REFERENCES.getAllReferenceChunks()).toEqual([]);
});

test('a document deleted while it is worked on leaves nothing behind', async () => {
  const id = await ReferenceService.addDocumentFromText('book', 'dragon cake '.repeat(3000));
  let told = 0;
  const work = ReferenceService.processTextEmbeddings(id, embeddings, () => {
    told++;
    // Starts the deletion in the middle of the work without waiting for it. The callback returns
    // nothing, so it isn't the callback that stops the work, but the missing document.
    if (told === 15) void ReferenceService.deleteReference(id);
  });
  expect(await work).toBe(false);
  expect(told).toBeLessThan(45);
  // The first list would also show a vector file written after the deletion, as those lie in the
  // same folder.
  expect([await filesLeft(), await chunksOf(id), await phone.files.list(TASK_MGR_PENDING_PATH)]).toEqual([[], [], []]);
});
