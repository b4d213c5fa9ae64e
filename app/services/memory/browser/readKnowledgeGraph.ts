import { messageOf } from '../../utils/errors.ts';

/** One thing that a memory says: who, does what, to whom. */
export interface KnowledgeGraphEdge {
  subject: string;
  relationship: string;
  object: string;
}

/** What a memory's graph says. Nothing for one that isn't built yet, or can't be read. */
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
