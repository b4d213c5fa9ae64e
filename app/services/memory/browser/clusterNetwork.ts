import { Database } from '../../database/Database.ts';
import type { Memory } from '../../database/DBMemoryService.ts';
import { breakTextIntoSquare } from '../../utils/text.ts';
import { readKnowledgeGraph } from './readKnowledgeGraph.ts';

export interface NetworkNode {
  id: string;
  /** In lines. */
  label: string;
  /** Each memory has the next colour. */
  colour: number;
  /** Of the memory that it stands for, or -1. */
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

const NEWEST = 100;

/** Who has to do with whom, in one memory or, without an id, in all of the newest ones. */
export async function readClusterNetwork(
  characterId: string,
  memoryId: number,
  empty: string,
): Promise<ClusterNetwork> {
  const { MEMORY } = await Database.getInstance();
  const one = memoryId ? await MEMORY.findMemoryById(memoryId) : null;
  const memories = one ? [one] : await MEMORY.findMemoriesByCharacterId(characterId, { limit: NEWEST });
  const network = constructVisNetworkData(memories);
  if (!network.nodes.length)
    network.nodes.push({ id: characterId, label: inLines(empty), colour: 0, convoSummaryId: -1 });
  return network;
}

/** The newest memory first. A name belongs to the oldest one that speaks of it, a repeated edge to the newest. */
export function constructVisNetworkData(memories: readonly Memory[]): ClusterNetwork {
  const nodes = new Map<string, NetworkNode>();
  const edges = new Map<string, NetworkEdge>();
  const shown = memories.filter(({ knowledgeGraphJSON }) => knowledgeGraphJSON);
  for (const [colour, { id: convoSummaryId, knowledgeGraphJSON }] of shown.entries())
    for (const { subject, relationship, object } of readKnowledgeGraph(knowledgeGraphJSON)) {
      for (const name of [subject, object]) nodes.set(name, { id: name, label: inLines(name), colour, convoSummaryId });
      const id = `${subject}-${relationship}-${object}`;
      const edge = { id, from: subject, to: object, label: inLines(relationship), convoSummaryId };
      if (!edges.has(id)) edges.set(id, edge);
    }
  return { nodes: [...nodes.values()], edges: [...edges.values()] };
}

const inLines = (text: string) => breakTextIntoSquare(text).join('\n');
