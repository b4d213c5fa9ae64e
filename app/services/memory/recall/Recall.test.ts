/*
 * Checks which memories a message brings to mind, through the database and an embedding model
 * installed from three groups of words. Texts that mix the groups are less like a question about
 * one of them, which puts them near the threshold. Most tests ask through a new instance each
 * time, so nothing counts as recalled before; those that keep one instance check just that memory
 * of earlier answers. The table at the end tests the recognition of past days alone.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { installEmbeddingModel } from '../../../../tests/support/embeddingModel.ts';
import { Database } from '../../database/Database.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import type { RecallingChat } from '../../subsystems.ts';
import { findPastDate } from '../../utils/tagger/findPastDate.ts';
import { BgeM3EmbeddingService } from '../BgeM3EmbeddingService.ts';
import { LongTermMemoryService } from '../LongTermMemoryService.ts';

const DAY = 86_400_000;
/**
 * Read once, so that all ages in these tests count from the same moment.
 */
const now = Date.now();

const database = await Database.getInstance();
const { MEMORY } = database;
let embeddings: BgeM3EmbeddingService;

beforeAll(async () => {
  await installEmbeddingModel([['dog', 'puppy'], ['piano'], ['garden']]);
  embeddings = await BgeM3EmbeddingService.createInstance();
});
afterAll(() => embeddings.dispose());
// Clears only the memories of kip. Changed settings stay, so a test that changes one must put it
// back.
beforeEach(() => LongTermMemoryService.forgetAllByCharacterId('kip'));

interface Past {
  days?: number;
  graph?: string;
  sessionId?: string;
  characterId?: string;
}

async function remember(summary: string, { days = 1, graph, sessionId = 'old', characterId = 'kip' }: Past = {}) {
  // The memory spans one millisecond and ends the given number of days ago.
  const maxTimestamp = now - days * DAY;
  const texts = { rawText: summary, summary, knowledgeGraphJSON: graph ?? null };
  const times = { minTimestamp: maxTimestamp - 1, maxTimestamp };
  const [result] = await MEMORY.insertMemory({ sessionId, characterId, ...texts, ...times });
  const id = result?.insertId ?? 0;
  // Only the summary is embedded here, under l1, although Recall compares with l0 as well.
  await LongTermMemoryService.createTextEmbeddings(embeddings, characterId, summary, 'l1', id);
  return id;
}

const open = (chat?: RecallingChat) => LongTermMemoryService.createInstance('kip', embeddings, chat);
const summaries = (memories: { summary: string | null }[] | null) => memories?.map(({ summary }) => summary) ?? null;
/**
 * No chat is passed, so nothing is held back as still being in the context.
 */
const recall = async (message: string) => summaries(await (await open()).recall(message, 'Kip'));

test('only what is near enough comes to mind; a graph that names a word of the message helps a little', async () => {
  await remember('Dog, piano and garden.');
  await remember('Dog of somebody else.', { characterId: 'writer' });
  expect(await recall('How is the dog?')).toBeNull();
  // Names the same three things as the first memory, but its graph can add 0.03. The search is for
  // words within quotes, so a string in the graph counts only if the whole of it is such a word.
  await remember('A dog, a piano, a garden.', {
    graph: '[{"subject": "the dog", "relationship": "is", "object": "x"}]',
  });
  expect(await recall('How is the dog?')).toEqual(['A dog, a piano, a garden.']);
  await remember('The puppy plays.');
  // The message must also share words with the memory.
  expect(await recall('How is the dog?')).toEqual(['A dog, a piano, a garden.']);
  expect(await recall('How is the puppy?')).toEqual(['The puppy plays.']);
});

test('a memory of somebody whom the message names is nearer, unless many memories name them', async () => {
  const recallIt = () => recall("How is Ines's dog?");
  // Too unlike the plain question; the bonus of 0.1 for the name lifts it over the threshold.
  await remember('Ines has a dog, a piano and a garden.');
  expect([await recall('How is the dog?'), await recallIt()]).toEqual([
    null,
    ['Ines has a dog, a piano and a garden.'],
  ]);
  // Now four memories name Ines. The limit is the larger of 3 and a tenth of 4, so 3, and the
  // bonus is dropped for all of them.
  for (const place of ['a house', 'a boat', 'a car']) await remember(`Ines has a dog, a piano, a garden and ${place}.`);
  expect(await recallIt()).toBeNull();
});

test('a word of three letters is enough', async () => {
  await remember('The dog ate the cake.');
  for (const message of ['My dog is sick today.', 'I like dogs.']) {
    expect(await recall(message)).toEqual(['The dog ate the cake.']);
  }
});

test('a chat hears of nothing twice, nor of what the model still knows, but of all that was told elsewhere', async () => {
  // Both end at the time of the newest message below. The copy has another session id, but is
  // still recognised as being in the context by that time.
  for (const sessionId of ['long chat', 'its copy']) await remember('A puppy in the rain.', { days: 1, sessionId });
  const older = await remember('A puppy in the snow.', { days: 9, sessionId: 'long chat' });
  for (const days of [9, 5, 1]) {
    const message = { timestamp: now - days * DAY, message: 'x'.repeat(100), characterId: 'user' };
    await database.insertChatHistory({ ...message, sessionId: 'long chat' });
  }
  // Leaves out the oldest of the three messages, so the memory that ended nine days ago may be
  // recalled.
  let room = 250;
  const chat = await open({ sessionId: 'long chat', room: () => room });
  const ask = async () => summaries(await chat.recall('That puppy!'));
  expect(await chat.recallLastMemory('kip')).toMatchObject({ summary: 'A puppy in the rain.' });
  // The first answer marks the memory as recalled, and those of the rain are still in the context,
  // so the second is null.
  expect([await ask(), await ask()]).toEqual([['A puppy in the snow.'], null]);
  await remember('My puppy is called Rex.', { days: 0 });
  expect([await ask(), await ask()]).toEqual([['My puppy is called Rex.'], null]);
  // The room is asked for at each recall, so the same chat notices that the newest message no
  // longer fits.
  room = 50;
  expect(await ask()).toEqual(['A puppy in the rain.']);

  const later = await open();
  // A new instance has no record of earlier answers; this mark alone keeps the memory of the snow
  // back, though the message fits it best.
  later.markAsRecalled(older);
  expect(summaries(await later.recall('That puppy in the snow!'))).not.toEqual(['A puppy in the snow.']);
});

test('of equals the one nearest to the day that the message names comes first; none of that day is said', async () => {
  // Stored out of order, so that the order of insertion can't produce the expected one.
  for (const days of [1, 20, 7, 40]) await remember(`Dog walk ${days}`, { days });
  expect(await recall('Which dog did we walk a week ago?')).toEqual(['Dog walk 7']);
  await UserSettingsService.saveSetting(UserSettingKey.LTM_MAX_MEMORY_INJECTIONS, 3);
  // Three weeks are 21 days, so the distances are about 1, 14 and 19 days; the walk of yesterday,
  // 20 days off, is beyond the limit of 3.
  expect(await recall('Which dog did we walk three weeks ago?')).toEqual(['Dog walk 20', 'Dog walk 7', 'Dog walk 40']);
  // Other tests expect a single memory.
  await UserSettingsService.saveSetting(UserSettingKey.LTM_MAX_MEMORY_INJECTIONS, 1);

  await remember('We sat on a bench.');
  // The bench memory shares words with the question but isn't similar enough, and nothing is
  // stored for that day, so the notice takes its place.
  const [notice] = (await (await open()).recall('Who sat on the bench in the garden on 3 March 2020?', 'Kip')) ?? [];
  expect(notice).toMatchObject({ id: 0, summary: "Kip doesn't remember any conversations around Tue Mar 03 2020." });
  // Tomorrow is no past day, so neither a memory nor a notice comes.
  expect(await recall('Shall we sit on that bench in the garden tomorrow?')).toBeNull();
});

test('what is similar enough and of the day that the message names comes before what is more similar', async () => {
  await remember('The piano.', { days: 5 });
  await remember('The piano in the garden.');
  expect(await recall('What was it about the piano?')).toEqual(['The piano.']);
  // Both are similar enough; the one from yesterday goes first although the other is more similar.
  expect(await recall('What was it about the piano yesterday?')).toEqual(['The piano in the garden.']);
});

test('the newest memory of a past day that the message names comes, whatever its words', async () => {
  await remember('Dog walk.', { days: 2 });
  await remember('The piano is out of tune.');
  // One instance for all three questions: the piano memory, once recalled, can't answer the
  // second. As that day does have a memory, no notice is given.
  const chat = await open();
  const ask = async (message: string) => summaries(await chat.recall(message, 'Kip'));
  expect(await ask('What did we talk about yesterday?')).toEqual(['The piano is out of tune.']);
  // There is no notice either.
  expect(await ask('Did somebody tune anything yesterday?')).toBeNull();
  // An empty day isn't enough for a notice: there must also be a candidate found by the words of
  // the message.
  expect(await ask('What did we talk about three days ago?')).toBeNull();
});

test.each([
  ['What do I need for the trip on Thursday?', null],
  ['I was ill. Shall we meet on Thursday?', null],
  ['What did I need for the trip on Thursday?', 'Thu Dec 31 2026'],
  ['Anything from last Thursday?', 'Thu Dec 31 2026'],
  ['We met yesterday.', 'Thu Dec 31 2026'],
  ['What did you say on the 18th?', 'Fri Dec 18 2026'],
])('of %s the past day is %s', (text, expected) => {
  // The clock stands at noon on Friday, 1 January 2027, so Thursday and yesterday are the same
  // day, and the 18th must lie in December.
  expect(findPastDate({ text, now: new Date(2027, 0, 1, 12) })?.toDateString() ?? null).toBe(expected);
});
