import { phone } from '../../../phone/ports/phone.ts';
import { Database } from '../database/Database.ts';
import type { Memory } from '../database/DBMemoryService.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import { listTaskIds, TASK_STATES } from '../tasks/taskFiles.ts';
import {
  CHAR_IMPRESSION_TASK_ID_PREFIX,
  CONVO_KG_TASK_ID_PREFIX,
  CONVO_SUMMARY_TASK_ID_PREFIX,
} from '../tasks/taskIds.ts';
import { forgetUnfinishedCluster, unfinishedClusterKey } from './unfinishedCluster.ts';
import { deleteAllVectors, deleteVectors, vectorsInTurn } from './vectors.ts';

type OwnedMemory = Pick<Memory, 'id' | 'characterId'>;

/** The memory with all that was made of it. */
export function forget(memory: OwnedMemory): Promise<void> {
  return forgetMany([memory]);
}

/** Whoever is stopped midway leaves memories that only lack their vectors. */
export async function forgetMany(memories: readonly OwnedMemory[]): Promise<void> {
  const { MEMORY } = await Database.getInstance();
  for (const characterId of new Set(memories.map((memory) => memory.characterId))) {
    const ids = memories.filter((memory) => memory.characterId === characterId).map(({ id }) => id);
    await vectorsInTurn(characterId, async () => {
      if (characterId) {
        for (const id of ids) await MEMORY.unmarkVectors({ id });
        await deleteVectors(characterId, ids);
      }
      for (const id of ids) await MEMORY.deleteMemoryById(id);
    });
    await removeJobs(ids);
    await forgetUnfinishedCluster(characterId, ids);
  }
}

/** The memory has a new summary: the vector of the old one misleads. */
export function forgetSummaryVector(characterId: string, memoryId: number): Promise<void> {
  return vectorsInTurn(characterId, async () => {
    const { MEMORY } = await Database.getInstance();
    await MEMORY.unmarkSummaryVector(memoryId);
    await deleteVectors(characterId, [memoryId], ['l1']);
  });
}

/** The character's vectors, its memories and its impression of the user. */
export async function forgetAllByCharacterId(characterId: string): Promise<void> {
  const database = await Database.getInstance();
  const ids = await database.MEMORY.findIdsByCharacterId(characterId);
  await vectorsInTurn(characterId, async () => {
    await database.MEMORY.unmarkVectors({ characterId });
    await deleteAllVectors(characterId);
    await database.MEMORY.deleteAllMemoriesByCharacterId(characterId);
  });
  await database.deleteCharImpressionByCharacterId(characterId);
  await removeJobs(ids);
  await phone.store.remove(unfinishedClusterKey(characterId));
  await TaskMgrService.removeTask(`${CHAR_IMPRESSION_TASK_ID_PREFIX}${characterId}.json`);
}

/** Their files hold what the memories said. */
async function removeJobs(memoryIds: readonly number[]): Promise<void> {
  const prefixes = [CONVO_SUMMARY_TASK_ID_PREFIX, CONVO_KG_TASK_ID_PREFIX];
  const own = new Set(memoryIds.flatMap((id) => prefixes.map((prefix) => `${prefix}${id}.json`)));
  const all = await Promise.all(TASK_STATES.map((state) => listTaskIds(state)));
  for (const id of new Set(all.flat())) if (own.has(id)) await TaskMgrService.removeTask(id);
}
