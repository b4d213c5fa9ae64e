import { Database } from '../../database/Database.ts';
import type { Memory } from '../../database/DBMemoryService.ts';
import { breakTextIntoSquare } from '../../utils/text.ts';
import { readKnowledgeGraph } from './readKnowledgeGraph.ts';

export interface NetworkNode {
  id: string;
  /** With line breaks. */
  label: string;
  /** Index of the memory's colour. */
  colour: number;
  /** Id of the memory, or -1. */
  convoSummaryId: number;
}

export interface NetworkEdge {
  id: string;
  from: string;
  to: string;
  label: string;
  convoSummaryId: number;
}

export interface ClusterNetwork {
  nodes: NetworkNode[];
  edges: NetworkEdge[];
}

const MAXIMUM_MEMORIES = 100;

/** The relationships in one memory or, without an id, in the newest ones. */
export async function readClusterNetwork(
  characterId: string,
  memoryId: number,
  empty: string,
): Promise<ClusterNetwork> {
  const { MEMORY } = await Database.getInstance();
  const one = memoryId ? await MEMORY.findMemoryById(memoryId) : null;
  const memories = one ? [one] : await MEMORY.findMemoriesByCharacterId(characterId, { limit: MAXIMUM_MEMORIES });
  const network = constructVisNetworkData(memories);
  if (!network.nodes.length)
    network.nodes.push({ id: characterId, label: breakLines(empty), colour: 0, convoSummaryId: -1 });
  return network;
}

/** Expects the newest memory first. A name belongs to its oldest memory, a repeated edge to the newest one. */
export function constructVisNetworkData(memories: readonly Memory[]): ClusterNetwork {
  const nodes = new Map<string, NetworkNode>();
  const edges = new Map<string, NetworkEdge>();
  const shown = memories.filter(({ knowledgeGraphJSON }) => knowledgeGraphJSON);
  for (const [colour, { id: convoSummaryId, knowledgeGraphJSON }] of shown.entries())
    for (const { subject, relationship, object } of readKnowledgeGraph(knowledgeGraphJSON)) {
      for (const name of [subject, object])
        nodes.set(name, { id: name, label: breakLines(name), colour, convoSummaryId });
      const id = `${subject}-${relationship}-${object}`;
      const edge = { id, from: subject, to: object, label: breakLines(relationship), convoSummaryId };
      if (!edges.has(id)) edges.set(id, edge);
    }
  return { nodes: [...nodes.values()], edges: [...edges.values()] };
}

const breakLines = (text: string) => breakTextIntoSquare(text).join('\n');
