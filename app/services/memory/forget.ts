import { phone } from '../../../phone/ports/phone.ts';
import { PROMPT_CACHE_LOCAL_FILE_PATH_BASE } from '../../config/folders.ts';
import { Database } from '../database/Database.ts';
import type { Memory } from '../database/DBMemoryService.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import { listTaskIds, TASK_STATES } from '../tasks/taskFiles.ts';
import {
  CHAR_IMPRESSION_TASK_ID_PREFIX,
  CONVO_KG_TASK_ID_PREFIX,
  CONVO_SUMMARY_TASK_ID_PREFIX,
} from '../tasks/taskIds.ts';
import { deleteAllVectors, deleteVectors, vectorsInTurn } from './memoryVectors.ts';
import { forgetUnfinishedCluster, unfinishedClusterKey } from './unfinishedCluster.ts';

type OwnedMemory = Pick<Memory, 'id' | 'characterId'>;

/** Deletes a memory with its tasks and vectors. */
export function forget(memory: OwnedMemory): Promise<void> {
  return forgetMany([memory]);
}

/** If this is interrupted, the remaining memories only lack their vectors. */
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
    await forgetBeginnings(characterId);
  }
}

/** Replaces the text of a memory. Vectors, summary and graph must be created again. */
export async function replaceRawText({ id, characterId }: OwnedMemory, rawText: string): Promise<void> {
  const { MEMORY } = await Database.getInstance();
  await vectorsInTurn(characterId, async () => {
    await MEMORY.unmarkVectors({ id });
    if (characterId) await deleteVectors(characterId, [id]);
    await MEMORY.replaceRawText(id, rawText);
  });
  await removeJobs([id]);
  await forgetUnfinishedCluster(characterId, [id]);
  await forgetBeginnings(characterId);
}

/** After the user has changed a summary: deletes the vector of the old one and the queued task for its graph. */
export async function forgetSummaryVector(characterId: string, memoryId: number): Promise<void> {
  await vectorsInTurn(characterId, async () => {
    const { MEMORY } = await Database.getInstance();
    await MEMORY.unmarkSummaryVector(memoryId);
    await deleteVectors(characterId, [memoryId], ['l1']);
  });
  await removeJobs([memoryId]);
  await forgetBeginnings(characterId);
}

/** Deletes the character's memories, their vectors and its impression of the user. */
export async function forgetAllByCharacterId(characterId: string): Promise<void> {
  const database = await Database.getInstance();
  const ids = await database.MEMORY.findIdsByCharacterId(characterId);
  await vectorsInTurn(characterId, async () => {
    await database.MEMORY.unmarkVectors({ characterId });
    await deleteAllVectors(characterId);
    await database.MEMORY.deleteAllMemoriesByCharacterId(characterId);
  });
  await database.deleteCharImpressionByCharacterId(characterId);
  await forgetUnfinishedCluster(characterId, ids);
  await removeJobs(ids);
  await phone.store.remove(unfinishedClusterKey(characterId));
  await forgetBeginnings(characterId);
  await TaskMgrService.removeTask(`${CHAR_IMPRESSION_TASK_ID_PREFIX}${characterId}.json`);
}

/** Task files contain the text of the memories. */
async function removeJobs(memoryIds: readonly number[]): Promise<void> {
  const prefixes = [CONVO_SUMMARY_TASK_ID_PREFIX, CONVO_KG_TASK_ID_PREFIX];
  const own = new Set(memoryIds.flatMap((id) => prefixes.map((prefix) => `${prefix}${id}.json`)));
  const all = await Promise.all(TASK_STATES.map((state) => listTaskIds(state)));
  for (const id of new Set(all.flat())) if (own.has(id)) await TaskMgrService.removeTask(id);
}

/** The engine keeps how the character's chats begin: with the newest memory. Quick actions have beginnings of their own. */
async function forgetBeginnings(characterId: string | null): Promise<void> {
  const folder = PROMPT_CACHE_LOCAL_FILE_PATH_BASE;
  const files = (await phone.files.exists(folder)) ? await phone.files.list(folder) : [];
  for (const { name, path } of files) if (name === characterId || /^QA\d/.test(name)) await phone.files.delete(path);
}
