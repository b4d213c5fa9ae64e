import { Database } from '../../database/Database.ts';
import type { Memory } from '../../database/DBMemoryService.ts';
import { constructVisNetworkData, type MemoryGraph } from './memoryGraph.ts';

const MAXIMUM_MEMORIES = 300;

export interface CharacterGraph {
  graph: MemoryGraph;
  /** The memories in the graph, newest first. */
  memories: readonly Memory[];
  /** How many of the character's memories have no graph yet. */
  missing: number;
}

export async function readCharacterGraph(characterId: string): Promise<CharacterGraph> {
  const { MEMORY } = await Database.getInstance();
  const [memories, missing] = await Promise.all([
    MEMORY.findMemoriesByCharacterId(characterId, { limit: MAXIMUM_MEMORIES }),
    MEMORY.countMemoriesWithoutKnowledgeGraphJSON(characterId),
  ]);
  return { memories, missing, graph: constructVisNetworkData(memories) };
}
