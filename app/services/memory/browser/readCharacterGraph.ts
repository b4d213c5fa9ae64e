import { Database } from '../../database/Database.ts';
import type { Memory } from '../../database/DBMemoryService.ts';
import { constructVisNetworkData, type MemoryGraph } from './memoryGraph.ts';

const MAXIMUM_MEMORIES = 300;

export interface CharacterGraph {
  graph: MemoryGraph;
  /** The memories in the graph, newest first. */
  memories: readonly Memory[];
}

export async function readCharacterGraph(characterId: string): Promise<CharacterGraph> {
  const { MEMORY } = await Database.getInstance();
  const memories = await MEMORY.findMemoriesByCharacterId(characterId, { limit: MAXIMUM_MEMORIES });
  return { memories, graph: constructVisNetworkData(memories) };
}
