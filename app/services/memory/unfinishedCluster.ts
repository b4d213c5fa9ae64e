import { phone } from '../../../phone/ports/phone.ts';
import type { KnowledgeGraphEdge } from './browser/readKnowledgeGraph.ts';

/** Changes to a memory that weren't saved. */
export interface UnfinishedCluster {
  memoryId: number;
  /** Of the memory: after a restore another one may have its id. 0 for a new one. */
  minTimestamp: number;
  edges: readonly KnowledgeGraphEdge[];
  summary: string;
}

/** Where those to one of a character's memories wait. */
export const unfinishedClusterKey = (characterId: string | null) => `unsaved_cluster_${characterId}`;

/** They go with their memory. */
export async function forgetUnfinishedCluster(characterId: string | null, memoryIds: readonly number[]): Promise<void> {
  const key = unfinishedClusterKey(characterId);
  const json = await phone.store.get(key);
  if (json !== null && isOf(json, memoryIds)) await phone.store.remove(key);
}

function isOf(json: string, memoryIds: readonly number[]): boolean {
  try {
    return memoryIds.includes(JSON.parse(json).memoryId);
  } catch {
    // Nobody can read it.
    return true;
  }
}
