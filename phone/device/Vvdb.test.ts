/*
 * Checks the vector store through the phone's interface, with real files and the worker behind it.
 * Entries stay in the worker's memory until they are saved, so the tests switch between adding,
 * saving and restarting to see which entries survive. Some change, cut or damage the file
 * directly, to check that the store notices and keeps what is still readable.
 */
import { truncate } from 'node:fs/promises';
import { beforeEach, expect, test } from 'vitest';
import { device } from '../../tests/support/testDevice.ts';
import { phone } from '../ports/phone.ts';

const FOLDER = '/documents/vectors';
const FILE = `${FOLDER}/mia.vvdb`;

/** A vector that points along these axes. */
const along = (...axes: number[]) => Float32Array.from({ length: 1024 }, (_, axis) => (axes.includes(axis) ? 3 : 0));
const memory = (id: number) => JSON.stringify({ text: `memory ${id}`, conversationSummaryId: String(id) });
const add = (id: number, ...axes: number[]) => phone.Vvdb.saveEmbeddings(FOLDER, 'mia', along(...axes), memory(id));
const save = () => phone.Vvdb.saveToDisk(FOLDER, 'mia');
/**
 * Gives pairs of id and rounded score, in the order of the hits.
 */
const closest = async (count: number, ...axes: number[]) => {
  const hits = await phone.Vvdb.queryTopNSimilar(FOLDER, 'mia', along(...axes), count);
  return hits.map(({ score, embedding }) => [
    Number(embedding.metadata.conversationSummaryId),
    Number(score.toFixed(3)),
  ]);
};
/** What the next start of the device finds. */
const restart = () => device.page.detach();

beforeEach(async () => {
  // Comes before the deletion, so that no entries of the test before stay in memory.
  restart();
  await phone.files.delete(FOLDER);
  await phone.files.makeFolder(FOLDER);
});

test('The closest come first, by their angle and not their length', async () => {
  expect(await closest(3, 1)).toEqual([]);
  await add(1, 1);
  await add(2, 2);
  await add(3, 1, 2, 3, 4);
  await add(4);
  // Entry 3 has four parts of 3, so its length is 6 and its score 3 / 6 = 0.5. Entries 2 and 4
  // both score 0, and the earlier one keeps its place.
  expect(await closest(3, 1)).toEqual([
    [1, 1],
    [3, 0.5],
    [2, 0],
  ]);
  expect(await closest(9, 1)).toHaveLength(4);
  const among = { property: 'conversationSummaryId', values: ['2', '3', '33'] };
  const [best, ...others] = await phone.Vvdb.queryTopNSimilar(FOLDER, 'mia', along(1), 1, among);
  expect([best?.embedding.metadata.text, others]).toEqual(['memory 3', []]);
  // With a count of 0 the list is full from the beginning.
  expect(await closest(0, 1)).toEqual([]);
  await expect(phone.Vvdb.saveEmbeddings(FOLDER, 'mia', [1, 2], '{}')).rejects.toThrow('Expected 1024 numbers, got 2');
});

test('Entries are found by all their members, and removed by some', async () => {
  await add(1, 1);
  await add(11, 1);
  const has = (metadata: object) => phone.Vvdb.exists(FOLDER, 'mia', JSON.stringify(metadata));
  // The members are in another order than when they were added, which must not matter.
  expect(await has({ conversationSummaryId: '1', text: 'memory 1' })).toBe(true);
  expect(await has({ conversationSummaryId: '1' })).toBe(false);
  await phone.Vvdb.deleteEmbeddingsByMetadata(FOLDER, 'mia', '{"conversationSummaryId":"1"}');
  // The number 11 is not the text "11", so this removes nothing.
  await phone.Vvdb.deleteEmbeddingsByMetadata(FOLDER, 'mia', '{"conversationSummaryId":11}');
  expect(await has({ conversationSummaryId: '1', text: 'memory 1' })).toBe(false);
  expect(await closest(9, 1)).toEqual([[11, 1]]);
});

test('What was saved is there after a restart, with what was added or removed since', async () => {
  await add(1, 1);
  await add(2, 2);
  await save();
  await add(3, 3);
  await save();
  // Never saved, so it must be missing after the restart.
  await add(4, 4);
  restart();
  expect((await closest(9, 3)).map(([id]) => id)).toEqual([3, 1, 2]);
  // A removal makes the next save write a new file. The one after it must be able to append to
  // that file again.
  await phone.Vvdb.deleteEmbeddingsByMetadata(FOLDER, 'mia', '{"conversationSummaryId":"1"}');
  await save();
  await add(5, 5);
  await save();
  restart();
  expect((await closest(9, 5)).map(([id]) => id)).toEqual([5, 2, 3]);
});

test('Whoever deletes or replaces the file deletes or replaces the store', async () => {
  await add(1, 1);
  await save();
  await phone.files.copy(FILE, `${FOLDER}/backup`);
  await add(2, 1);
  await save();
  await phone.files.copy(`${FOLDER}/backup`, FILE);
  // The copy gives the file another version, so the store is read anew and entry 2 is gone from
  // memory too.
  expect(await closest(9, 1)).toEqual([[1, 1]]);
  await phone.files.delete(FILE);
  expect(await closest(9, 1)).toEqual([]);
  // An empty store without a file has nothing to write, so saving must not bring the file back.
  await save();
  expect(await phone.files.exists(FILE)).toBe(false);
});

test('An entry that a power cut broke off costs no other, at any byte', async () => {
  await add(1, 1);
  await save();
  const { size: one } = await phone.files.stat(FILE);
  await add(2, 1);
  await save();
  const { size: two } = await phone.files.stat(FILE);
  await phone.files.copy(FILE, `${FOLDER}/whole`);
  // An entry takes 4152 bytes here: a head of 8, a vector of 4096, a text of 47 and 1 of padding.
  // The cuts fall into the text's length, the end of the checksum, the border behind the head, the
  // vector, and the padding. Even without the padding alone, an entry counts as incomplete.
  for (const cut of [one + 1, one + 7, one + 8, one + 4000, two - 1]) {
    await phone.files.copy(`${FOLDER}/whole`, FILE);
    await truncate(await device.context.appPaths.real(FILE), cut);
    expect(await closest(9, 1)).toEqual([[1, 1]]);
    await add(3, 1);
    // This must write the file anew: an entry appended behind the broken one could not be found at
    // its place.
    await save();
    restart();
    expect(await closest(9, 1)).toHaveLength(2);
  }
});

test('Of a damaged file every whole entry is read, and a foreign one counts as empty', async () => {
  for (const id of [1, 2, 3]) await add(id, id);
  await save();
  const bytes = await phone.files.readBytes(FILE);
  // The file has 8 + 3 × 4152 = 12464 bytes. Its middle, 6232, lies in the vector of entry 2, so
  // only that checksum fails and reading goes on behind it.
  bytes[Math.floor(bytes.length / 2)] = 77;
  await phone.files.writeBytes(FILE, bytes);
  expect((await closest(9, 3)).map(([id]) => id)).toEqual([3, 1]);
  await phone.files.writeText(FILE, 'something else');
  expect(await closest(9, 1)).toEqual([]);
  await add(4, 1);
  await save();
  restart();
  expect(await closest(9, 1)).toEqual([[4, 1]]);
});

test.each(['../mia', '', 'a/b'])('A store can not be called %j', async (name) => {
  await expect(phone.Vvdb.queryTopNSimilar(FOLDER, name, along(1), 1)).rejects.toThrow('is not a file name');
});
