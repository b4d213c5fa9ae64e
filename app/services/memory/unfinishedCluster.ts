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

/** Key of the unsaved changes to a memory. 0 means a new one. */
export const unfinishedClusterKey = (characterId: string | null, memoryId = 0) =>
  `unsaved_cluster_${characterId}_${memoryId}`;

/** Deletes the unsaved changes of deleted memories. */
export async function forgetUnfinishedCluster(characterId: string | null, memoryIds: readonly number[]): Promise<void> {
  await Promise.all(memoryIds.map((id) => phone.store.remove(unfinishedClusterKey(characterId, id))));
}
