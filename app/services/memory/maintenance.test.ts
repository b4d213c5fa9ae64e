import { beforeEach, expect, test } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { LTM_PATH } from '../../config/folders.ts';
import { Database } from '../database/Database.ts';
import type { NewMemory } from '../database/DBMemoryService.ts';
import { makeStartFolders } from '../startup/storageFolders.ts';
import { LongTermMemoryService } from './LongTermMemoryService.ts';

const { MEMORY } = await Database.getInstance();

beforeEach(async () => {
  await makeStartFolders();
  await phone.files.makeFolder(LTM_PATH);
  await MEMORY.deleteAllMemories();
});

async function store(memory: Partial<NewMemory>): Promise<void> {
  const texts = { rawText: null, summary: null, knowledgeGraphJSON: null };
  await MEMORY.insertMemory({
    sessionId: 'a',
    characterId: 'kip',
    minTimestamp: 1,
    maxTimestamp: 1,
    ...texts,
    ...memory,
  });
}

test('of equal memories of one character the newest stays; those without text are no equals', async () => {
  for (const maxTimestamp of [5, 9, 7]) await store({ rawText: 'Hello', maxTimestamp });
  await store({ rawText: 'Hello', characterId: 'writer' });
  await store({ summary: 'One' });
  await store({ summary: 'Two' });
  await LongTermMemoryService.deleteAllDuplicateMemories();
  const left = (await MEMORY.getAllMemories()).map(({ characterId, maxTimestamp, summary }) => ({
    characterId,
    maxTimestamp,
    summary,
  }));
  expect(left).toEqual([
    { characterId: 'kip', maxTimestamp: 9, summary: null },
    { characterId: 'writer', maxTimestamp: 1, summary: null },
    { characterId: 'kip', maxTimestamp: 1, summary: 'One' },
    { characterId: 'kip', maxTimestamp: 1, summary: 'Two' },
  ]);
});

test('repairs what can be repaired, and drops what belongs to nobody or says nothing', async () => {
  await store({ summary: 'Only a summary' });
  await store({ rawText: 'Whose?', characterId: null });
  await store({ knowledgeGraphJSON: '[]' });
  await store({ rawText: 'Whole' });
  const vector = new Float32Array(1024).fill(1);
  for (const store of ['custom-77_l0', 'kip_l0']) {
    await phone.Vvdb.saveEmbeddings(LTM_PATH, store, vector, '{}');
    await phone.Vvdb.saveToDisk(LTM_PATH, store);
  }
  const told: number[][] = [];
  await LongTermMemoryService.fixCorruptedMemories((...counts) => told.push(counts));
  expect(told).toEqual([0, 1, 1, 1].map((kept) => [kept, 4]));
  expect((await MEMORY.getAllMemories()).map(({ rawText }) => rawText)).toEqual(['Only a summary', 'Whole']);
  expect(await phone.files.exists(`${LTM_PATH}/custom-77_l0.vvdb`)).toBe(false);
  expect(await phone.files.exists(`${LTM_PATH}/kip_l0.vvdb`)).toBe(true);
});
