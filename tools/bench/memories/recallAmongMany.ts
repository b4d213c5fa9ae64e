/*
 * Gives one character 10,000 memories, in the database and in two vector stores, and then times
 * recall on them. The embedding service is wrapped in a stopwatch, whose time is subtracted from
 * each measurement. The first message after the caches are cleared is reported apart from the
 * others, so filling has to be finished and saved before that.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { LTM_PATH } from '../../../app/config/folders.ts';
import { Database } from '../../../app/services/database/Database.ts';
import { BgeM3EmbeddingService } from '../../../app/services/memory/BgeM3EmbeddingService.ts';
import { LongTermMemoryService } from '../../../app/services/memory/LongTermMemoryService.ts';
import type { Device } from '../../../phone/device/device.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { manyMemories } from '../../../tests/support/manyMemories.ts';
import { spread } from './spread.ts';

const CHARACTER = 'old-friend';
const MEMORIES = 10_000;
const MESSAGES = [
  'Do you remember the old piano?',
  'I found a letter from Mara in the kitchen today.',
  'What did Grandpa Ole say about the boat and the lighthouse?',
  'Yesterday I was in the garden with Noor, we talked about the violin and the broken lantern.',
];
const ROUNDS = 10;
const WRITING_MS = 1000;

/** How long recalling takes for a character with very many memories, without the embedding model's time. */
export async function recallAmongMany(device: Device): Promise<void> {
  await fill();
  // Clears all caches, as after a start.
  device.page.detach();
  const embeddings = await BgeM3EmbeddingService.createInstance();
  let embedding = 0;
  // Takes the place of the embedding service and adds up the time spent in it.
  const timed = {
    async getEmbeddingsBge(text: string) {
      const began = performance.now();
      const vector = await embeddings.getEmbeddingsBge(text);
      embedding += performance.now() - began;
      return vector;
    },
  };
  const waits: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    for (const message of MESSAGES) {
      const memories = await LongTermMemoryService.createInstance(CHARACTER, timed);
      // No time has been recorded yet before the very first message, so the pause happens once. It
      // ends before the clock starts and isn't counted.
      if (!waits.length) await pause(WRITING_MS);
      // Reset after the instance is created, so that only embedding during this recall is
      // subtracted. If recall takes 50 ms and the model 38 of them, 12 ms are recorded.
      embedding = 0;
      const began = performance.now();
      await memories.recall(message, 'Friend');
      waits.push(performance.now() - began - embedding);
    }
  }
  await embeddings.dispose();
  console.log(`\nRecall among ${MEMORIES.toLocaleString()} memories of one character, without the model's own time`);
  // Ten rounds of four messages give 40 times: one in the first row and 39 in the second.
  console.table({ 'the first message': spread(waits.slice(0, 1)), 'later ones': spread(waits.slice(1)) });
}

/** The vectors are random, because all of them are compared anyway. */
async function fill(): Promise<void> {
  const { MEMORY } = await Database.getInstance();
  const memories = manyMemories(CHARACTER, MEMORIES, { until: Date.now() - 1000 });
  await MEMORY.insertCollected('chat-old', 1, memories);
  // The vectors refer to memories by their database ids, so the rows have to be inserted first.
  const ids = await MEMORY.findIdsByCharacterId(CHARACTER);
  for (const level of ['l0', 'l1']) {
    const store = `${CHARACTER}_${level}`;
    for (const id of ids) {
      // The length equals that of the vectors from the small encoder. The values lie between -0.5
      // and 0.5.
      const vector = Float32Array.from({ length: 1024 }, () => Math.random() - 0.5);
      const metadata = JSON.stringify({ text: `memory ${id}`, conversationSummaryId: String(id) });
      await phone.Vvdb.saveEmbeddings(LTM_PATH, store, vector, metadata);
    }
    // Saved once per store, after its last vector. The caller clears the caches next, so the
    // vectors have to be on disk by then.
    await phone.Vvdb.saveToDisk(LTM_PATH, store);
  }
}
