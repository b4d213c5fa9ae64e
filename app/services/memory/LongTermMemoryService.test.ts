import { beforeAll, beforeEach, expect, test } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { installMemoryModels } from '../../../tests/support/memoryModels.ts';
import {
  PROMPT_CACHE_LOCAL_FILE_PATH_BASE as BEGINNINGS,
  LTM_PATH,
  SESSIONS_LOCAL_FILE_PATH_BASE as SESSIONS,
  TASK_MGR_COMPLETED_PATH,
  TASK_MGR_ERROR_PATH,
  TASK_MGR_PENDING_PATH,
} from '../../config/folders.ts';
import { VEYRA } from '../../models/characters/CHARACTERS.ts';
import { DEFAULT_PERSONA } from '../../models/User.ts';
import { Database } from '../database/Database.ts';
import type { Memory } from '../database/DBMemoryService.ts';
import { BgeM3EmbeddingService } from './BgeM3EmbeddingService.ts';
import { createNewMemoriesForSession } from './collecting/createNewMemoriesForSession.ts';
import { LongTermMemoryService } from './LongTermMemoryService.ts';

const HOUR = 3_600_000;
const NONE = { displayPrompt: null, overrideGreeting: null, overrideScene: null, roleplayId: null, metaData: null };
const GROUP = { ...NONE, name: 'Chat', created: 1 };

let database: Database;

beforeAll(async () => {
  database = await Database.getInstance();
  await installMemoryModels([['dog', 'puppy'], ['piano']]);
});

beforeEach(() => database.MEMORY.deleteAllMemories());

async function say(sessionId: string, texts: string[], from = 1): Promise<void> {
  for (const [index, message] of texts.entries()) {
    const characterId = index % 2 ? VEYRA.id : 'user';
    await database.insertChatHistory({ sessionId, timestamp: from + index, message, characterId });
  }
}

const collect = (sessionId: string) => createNewMemoriesForSession(sessionId, DEFAULT_PERSONA, VEYRA);
const rawTexts = async () => (await database.MEMORY.getAllMemories()).map(({ rawText }) => rawText);
const numbers = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, i) => String(from + i));
/** The messages in each memory. */
const windows = async () => (await rawTexts()).map((text) => text?.match(/\d+/g)?.join(' '));

test('what was said becomes memories, and comes back once in a later chat', async () => {
  await say('old', ['My dog ran away.', 'Oh no!', 'He came back.', 'Good.', 'Yes.'], Date.now() - 2 * HOUR);
  await collect('old');
  await say('old', ['Hello?', 'I play the piano.', 'Since when?', 'A year.', 'Nice.'], Date.now() - 2 * HOUR + 5);
  await collect('old');
  const [first] = await database.MEMORY.getAllMemories();
  expect(first).toMatchObject({
    rawText: 'User: My dog ran away.\nVeyra: Oh no!\nUser: He came back.\nVeyra: Good.\nUser: Yes.\n',
    summary: null,
  });

  const told: string[] = [];
  await LongTermMemoryService.runMemoryProcess(true, (text) => told.push(text), 1000);
  expect(told).toContain('Summarising conversation... 1/2');
  for (const memory of await database.MEMORY.getAllMemories()) {
    expect(memory).toMatchObject({ rawTextEmbeddingsCreated: true, summaryEmbeddingsCreated: true });
    expect(memory.summary).toBe(memory.rawText?.trim());
    expect(JSON.parse(memory.knowledgeGraphJSON ?? '')[0]).toHaveProperty('relationship');
  }
  expect((await database.findImpressionByCharacterId(VEYRA.id))?.impression).toBeTruthy();
  const stores = (await phone.files.list(LTM_PATH)).map(({ name }) => name).filter((name) => name.endsWith('.vvdb'));
  expect(stores).toEqual(['veyra_l0.vvdb', 'veyra_l1.vvdb']);
  for (const folder of [TASK_MGR_PENDING_PATH, TASK_MGR_COMPLETED_PATH, TASK_MGR_ERROR_PATH]) {
    expect(await phone.files.list(folder)).toEqual([]);
  }

  const embeddings = await BgeM3EmbeddingService.createInstance();
  const chat = await LongTermMemoryService.createInstance(VEYRA.id, embeddings);
  const question = 'Do you remember when my dog ran away?';
  expect(await chat.recall(question, 'Veyra')).toMatchObject([{ id: first?.id }]);
  expect(await chat.recall(question, 'Veyra')).toBeNull();
  await embeddings.dispose();

  await LongTermMemoryService.forgetAllByCharacterId(VEYRA.id);
  expect([await rawTexts(), await database.findImpressionByCharacterId(VEYRA.id)]).toEqual([[], null]);
  expect((await phone.files.list(LTM_PATH)).filter(({ name }) => name.endsWith('.vvdb'))).toEqual([]);
});

test.each([
  [4, []],
  [5, ['1 2 3 4 5']],
  [7, ['1 2 3 4 5']],
  [8, ['1 2 3 4 5', '4 5 6 7 8']],
])('%i messages make the memories %j', async (count, expected) => {
  const silent = ['<think>What\n99?</think>', '<tool_call>{"id": 98}</tool_call>'];
  await say(`${count} messages`, [...numbers(1, 2), ...silent, ...numbers(3, count)]);
  // Two calls at the same time.
  await Promise.all([collect(`${count} messages`), collect(`${count} messages`)]);
  expect(await windows()).toEqual(expected);
});

test('only what is new becomes memories: not what was deleted, and all that stands before a single fact', async () => {
  await say('chat', numbers(1, 5));
  await collect('chat');
  const [memory] = await database.MEMORY.getAllMemories();
  if (memory) await LongTermMemoryService.forget(memory);
  await say('chat', numbers(6, 9), 6);
  await collect('chat');
  expect(await rawTexts()).toEqual([]);

  const fact = {
    sessionId: 'chat',
    characterId: VEYRA.id,
    rawText: 'I am 30.',
    summary: null,
    knowledgeGraphJSON: null,
  };
  await LongTermMemoryService.remember({
    ...fact,
    id: 0,
    frequency: 0,
    minTimestamp: 9,
    maxTimestamp: 9,
    rawTextEmbeddingsCreated: false,
    summaryEmbeddingsCreated: false,
  });
  await say('chat', ['10'], 10);
  await collect('chat');
  expect(await windows()).toEqual(['30', '6 7 8 9 10']);
});

test('what is deleted in a chat is gone from what characters remember of it', async () => {
  const said = [
    'My PIN is 1234.',
    'I see.',
    'Tell nobody.',
    '<think>Hm</think>Of course.',
    'Yes.',
    'Sure: never.',
    'Yes.',
    'never.',
  ];
  await database.insertOrUpdateChatHistoryGroup({ ...GROUP, sessionId: 'secret', characterId: VEYRA.id });
  await say('secret', said);
  await collect('secret');
  await LongTermMemoryService.runMemoryProcess(true);
  for (const message of await database.findChatHistoryBySessionId('secret')) {
    if ([1, 4, 8].includes(message.timestamp)) await database.deleteChatHistoryById(message.id);
    if (message.timestamp === 3)
      await database.updateChatHistoryMessage({ ...message, message: 'Keep it to yourself.' });
  }
  await LongTermMemoryService.followGone();
  const changed = { summary: null, knowledgeGraphJSON: null, rawTextEmbeddingsCreated: false };
  expect(await database.MEMORY.getAllMemories()).toMatchObject([
    { rawText: 'Veyra: I see.\nUser: Keep it to yourself.\nUser: Yes.\n', ...changed },
    { rawText: 'User: Yes.\nVeyra: Sure: never.\nUser: Yes.\n', ...changed },
  ]);
  const [vectors] = [await phone.Vvdb.queryTopNSimilar(LTM_PATH, 'veyra_l0', new Float32Array(1024), 9)];
  expect(vectors).toEqual([]);

  await say('kept', numbers(1, 5));
  await collect('kept');
  await LongTermMemoryService.forgetChats('secret');
  expect(await windows()).toEqual(['1 2 3 4 5']);
  await LongTermMemoryService.forgetChats();
  expect([await rawTexts(), await database.findImpressionByCharacterId(VEYRA.id)]).toEqual([[], null]);
});

test('after an abruptly closed page the first question in the next chat is answered', async () => {
  await database.insertOrUpdateChatHistoryGroup({
    sessionId: 'cut off',
    name: 'Dog',
    characterId: VEYRA.id,
    displayPrompt: null,
    overrideGreeting: null,
    overrideScene: null,
    created: 1,
    roleplayId: null,
    metaData: null,
  });
  await say('cut off', ['Hi.', 'Hello.', 'I feed the birds.', 'Nice.', 'Every day.']);
  await collect('cut off');
  await say('cut off', ['My dog is called Rex.', 'Good dog!'], 6);
  const embeddings = await BgeM3EmbeddingService.createInstance();
  const chat = await LongTermMemoryService.createInstance(VEYRA.id, embeddings, { sessionId: 'new', room: () => 1000 });
  expect(await chat.recall('What is my dog called?', 'Veyra')).toBeNull();
  await chat.catchUp('new');
  const [found] = (await chat.recall('What is my dog called?', 'Veyra')) ?? [];
  expect(found?.rawText).toContain('My dog is called Rex.');
  await embeddings.dispose();
});

test('with a memory goes what the engine keeps of how the chats of its character begin, and of later ones', async () => {
  const names = async (folder: string) => (await phone.files.list(folder)).map(({ name }) => name).sort();
  const forgetting = {
    one: (memory: Memory) => LongTermMemoryService.forget(memory),
    all: () => LongTermMemoryService.forgetAllByCharacterId(VEYRA.id),
    message: async () => {
      const [, second] = await database.findChatHistoryBySessionId('chat');
      await database.deleteChatHistoryById(second?.id ?? 0);
      await LongTermMemoryService.followGone();
    },
    summary: ({ id }: Memory) => LongTermMemoryService.correct(id, 'Nothing.'),
  };
  for (const folder of [BEGINNINGS, SESSIONS]) await phone.files.makeFolder(folder);
  for (const [what, forget] of Object.entries(forgetting)) {
    await database.MEMORY.deleteAllMemories();
    await database.deleteAllChats();
    await say('chat', numbers(1, 5));
    await collect('chat');
    const [memory] = await database.MEMORY.getAllMemories();
    for (const name of [VEYRA.id, 'kip', 'QA3']) await phone.files.writeText(`${BEGINNINGS}/${name}`, '');
    for (const [sessionId, characterId] of Object.entries({ chat: VEYRA.id, later: VEYRA.id, other: 'kip' })) {
      await database.insertOrUpdateChatHistoryGroup({ ...GROUP, sessionId, characterId });
      await phone.files.writeText(`${SESSIONS}/${sessionId}`, '');
    }
    await LongTermMemoryService.runMemoryProcess(true);
    expect(await names(BEGINNINGS)).toContain(VEYRA.id);
    if (memory) await forget(memory);
    expect(await names(BEGINNINGS), what).toEqual(['kip']);
    // The chat's own engine may have been told of the memory, but knows its messages anyway.
    expect(await names(SESSIONS), what).toEqual(what === 'message' ? ['chat', 'other'] : ['other']);
  }
});
