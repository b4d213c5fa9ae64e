import type { AgentExecutionContext } from '../../chat/context/contextSources.ts';
import type { ITool } from './ITool.ts';
import { findToolById, type ToolId } from './TOOLS.ts';

/** Where requests go and with which keys. Other texts describe to the model what it shall write. */
const FIXED: Partial<Record<ToolId, readonly string[]>> = {
  'http-request': ['url', 'method', 'headers'],
  'mcp-tool-call': ['url', 'bearer_token'],
};

/** What the user has typed into an agent's tool for a call that the model writes. */
export interface TypedFields {
  fields: ITool['parameters'];
  /** For their placeholders. */
  input: unknown;
  regexMatches: string[];
}

/** Other texts in these fields describe to the model what it shall choose. */
const FORMS: Record<string, RegExp> = { url: /^\s*http/i, method: /^\s*(?:[a-z]+|\{\{.+\}\})\s*$/i };

/** The fields that the model neither sees nor chooses, though it writes the tool's call. */
export function typedFields(tool: Pick<ITool, 'toolId' | 'parameters'>): ITool['parameters'] {
  const fixed = FIXED[tool.toolId as ToolId] ?? [];
  const meanings = findToolById(tool.toolId)?.parameters ?? {};
  // A new tool has its own descriptions as values.
  const isFixed = ([name, value]: [string, unknown]) =>
    fixed.includes(name) && value && value !== meanings[name] && (FORMS[name]?.test(String(value)) ?? true);
  return Object.fromEntries(Object.entries(tool.parameters).filter(isFixed));
}

/** Whether a tool has this parameter from its agent, not from a call of the model. */
export const isFromAgent = (name: string, { isCalled, typed }: AgentExecutionContext): boolean =>
  !isCalled || name in (typed?.fields ?? {});
