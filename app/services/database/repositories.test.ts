import { expect, test } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { Database } from './Database.ts';
import { USER_CHARACTERS, type UserCharacterV2Input } from './DBCharacterService.ts';
import { MEMORIES } from './DBMemoryService.ts';

const { CHARACTERS, MEMORY, REFERENCES } = await Database.getInstance();

const character: UserCharacterV2Input = {
  id: 0,
  image: 'user-characters/a.png',
  backgroundImage: null,
  chatBackgroundImage: 'rive-rain',
  chatAnimatedBackgroundImage: null,
  tavernCharacterCard: '{}',
  personalityHubId: 7,
  voiceId: '12',
  enableToolkit: 1,
  temp: 0.7,
  dynTempRange: null,
  topP: 1,
  minP: 0.05,
  sdModelId: null,
  allowSendImg: true,
  imgGenFallbackPhrase: 'draw',
  alwaysIncludeCharDescInImgPrompt: false,
  imgPromptPrefix: null,
  agentIds: 'a,b',
  referenceDocIds: null,
};

test('a character comes back as it was stored, also through an import', async () => {
  const id = await CHARACTERS.insertOrUpdateUserCharacterV2(character);
  expect(await CHARACTERS.insertOrUpdateUserCharacterV2({ ...character, id, temp: 0.9 })).toBe(id);
  const stored = await CHARACTERS.getAllUserCharacters();
  expect(stored).toMatchObject([{ ...character, id, temp: 0.9 }]);
  await expect(CHARACTERS.insertOrUpdateUserCharacterV2({ ...character, id: 99 })).rejects.toThrow('99 not found');

  await phone.database.batch([{ sql: 'DELETE FROM UserCharacterV2' }, ...USER_CHARACTERS.importData(stored)]);
  expect(await CHARACTERS.getAllUserCharacters()).toEqual(stored);
});

const memory = {
  sessionId: 's',
  minTimestamp: 1,
  maxTimestamp: 2,
  summary: null,
  knowledgeGraphJSON: null,
  characterId: 'veyra',
  rawText: 'User: my grandmother keeps bees in Norway',
};

test('memories are found by their present words', async () => {
  const id = (await MEMORY.insertMemory(memory))[0]?.insertId ?? 0;
  await MEMORY.insertMemory({ ...memory, characterId: 'other' });
  const search = async (text: string) => (await MEMORY.fts5Search(text, 'veyra')).map((found) => found.id);
  expect(await search('Norway')).toEqual([id]);
  const stored = await MEMORY.findMemoryById(id);
  expect(stored).toMatchObject({ frequency: 0, rawTextEmbeddingsCreated: false });

  await MEMORY.updateMemory({ ...stored, id, summary: 'Talked about honey' } as never);
  await MEMORY.updateMemory({ ...stored, id, summary: 'Talked about Oslo', rawTextEmbeddingsCreated: true } as never);
  expect(await search('honey')).toEqual([]);
  expect(await MEMORY.fts5Search('oslo', 'veyra')).toMatchObject([
    { id, highlight: 'Talked about Oslo', rawTextEmbeddingsCreated: true },
  ]);
  expect(await MEMORY.findMemoriesWithoutKnowledgeGraphJSON()).toMatchObject([{ id }]);
  expect(await MEMORY.countMemoriesWithoutKnowledgeGraphJSON()).toBe(2);

  await MEMORY.rebuildFTS5Index();
  expect(await search('oslo')).toEqual([id]);
  await MEMORY.deleteAllMemoriesByCharacterId('veyra');
  expect(await search('oslo')).toEqual([]);
});

test('an import takes only memories with an owner and content, or nothing at all', async () => {
  const records = [1, 2, 3, 4].map((id) => ({
    ...memory,
    id,
    frequency: 2,
    rawTextEmbeddingsCreated: true,
    summaryEmbeddingsCreated: false,
  }));
  Object.assign(records[1] ?? {}, { characterId: null });
  Object.assign(records[2] ?? {}, { rawText: '' });
  const steps = [{ sql: 'DELETE FROM Memories' }, ...MEMORIES.importData(records)];
  await phone.database.batch(steps);
  const stored = await MEMORY.getAllMemories();
  expect(stored).toEqual([records[0], records[3]]);
  await expect(phone.database.batch([...steps, ...steps.slice(1)])).rejects.toThrow();
  expect(await MEMORY.getAllMemories()).toEqual(stored);
});

test('a document’s summaries are written from the leaves up', async () => {
  const document = await REFERENCES.insertReferenceDocument('bees.txt', 'Bees');
  const other = await REFERENCES.insertReferenceDocument('bees.txt', 'Other bees');
  const leaves = [];
  for (const text of ['Insects make honey', 'Insects dance', 'Insects sleep']) {
    leaves.push(await REFERENCES.insertReferenceChunk(document, text));
  }
  await REFERENCES.insertReferenceChunk(other, 'Insects sting');
  const parent = await REFERENCES.insertReferenceChunk(document, null, leaves[0], leaves[1]);
  const single = await REFERENCES.insertReferenceChunk(document, null, leaves[2]);
  const root = await REFERENCES.insertReferenceChunk(document, null, parent, single);
  const waiting = async () =>
    (await REFERENCES.getReferenceChunksInNeedOfProcessingByReferenceDocumentId(document)).map(({ id }) => id);
  expect(await waiting()).toEqual([parent]);
  await REFERENCES.updateReferenceChunkContentById(parent, 'Honey and dances', true);
  await REFERENCES.updateReferenceChunkContentById(single, 'Sleep', false);
  expect(await waiting()).toEqual([root]);
  expect((await REFERENCES.getLastReferenceChunkWithContentByReferenceDocumentId(document))?.id).toBe(single);
  expect(await REFERENCES.countChunksWithoutEmbeddingsForReferenceDocumentId(document)).toBe(4);

  const found = await REFERENCES.fts5Search('insects', document, 2);
  expect(found.map((chunk) => chunk.referenceDocumentId)).toEqual([document, document]);

  await REFERENCES.deleteReferenceById(document);
  expect(await REFERENCES.getAllReferenceChunks()).toMatchObject([{ content: 'Insects sting' }]);
});
