import { phone } from '../../../phone/ports/phone.ts';
import type { KnowledgeGraphEdge } from './browser/readKnowledgeGraph.ts';

/** Unsaved changes to a memory. */
export interface UnfinishedCluster {
  memoryId: number;
  /** Identifies the memory, as another one may have its id after a restore. 0 for a new one. */
  minTimestamp: number;
  edges: readonly KnowledgeGraphEdge[];
  summary: string;
}

/** Key of the unsaved changes for a character. */
export const unfinishedClusterKey = (characterId: string | null) => `unsaved_cluster_${characterId}`;

/** Deletes the unsaved changes of deleted memories. */
export async function forgetUnfinishedCluster(characterId: string | null, memoryIds: readonly number[]): Promise<void> {
  const key = unfinishedClusterKey(characterId);
  const json = await phone.store.get(key);
  if (json !== null && isOf(json, memoryIds)) await phone.store.remove(key);
}

function isOf(json: string, memoryIds: readonly number[]): boolean {
  try {
    return memoryIds.includes(JSON.parse(json).memoryId);
  } catch {
    // Unreadable changes are deleted, too.
    return true;
  }
}
