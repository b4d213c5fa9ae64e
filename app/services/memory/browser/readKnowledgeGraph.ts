import { messageOf } from '../../utils/errors.ts';

/** One relationship in a memory, such as "Ann", "lives in", "Rome". */
export interface KnowledgeGraphEdge {
  subject: string;
  relationship: string;
  object: string;
}

/** The relationships of a memory. Empty when there is no graph or it can't be read. */
export function readKnowledgeGraph(json: string | null, problem = 'Error: '): KnowledgeGraphEdge[] {
  if (!json) return [];
  try {
    return (JSON.parse(json) as KnowledgeGraphEdge[]).filter(isEdge);
  } catch (error) {
    console.error(problem, messageOf(error), json);
    return [];
  }
}

const isEdge = (edge: KnowledgeGraphEdge | null) =>
  [edge?.subject, edge?.relationship, edge?.object].every((text) => typeof text === 'string');
