import type { AgentExecutionContext, ContextTool, OnAgentStatus, ToolResult } from './contextSources.ts';

export interface ToolRecord {
  toolId: string;
  ai_decides_input: boolean;
  /** Templates: "{{input}}" is the previous output. */
  parameters: Record<string, string>;
  name: string;
  description: string;
  icon: string;
}

export type CreateTool = (record: ToolRecord) => ContextTool;

/** The one tool that needs no agents: it hands its text on. */
export const createToolWithoutAgents: CreateTool = ({ toolId, parameters }) => {
  if (toolId !== 'provide-context') throw new Error(`Tool with id ${toolId} not found.`);
  const context = parameters.context ?? '';
  return {
    name: 'Provide Context',
    icon: '',
    async execute({ grammar }, _trigger, _context, progress) {
      progress(`Injecting context: ${context}`);
      return { output: context, grammar };
    },
  };
};

export interface ToolRun {
  createTool: CreateTool;
  toolId: string;
  parameters: Record<string, string>;
  previous: ToolResult;
  /** The text that the first tool of the chain started from. */
  originalInput: string;
  agentContext: AgentExecutionContext;
  onAgentStatus?: OnAgentStatus;
}

export function runTool(run: ToolRun): Promise<ToolResult> {
  const { createTool, toolId, parameters, previous, originalInput, agentContext, onAgentStatus } = run;
  const tool = createTool({ toolId, ai_decides_input: false, parameters, name: '', description: '', icon: '' });
  return tool.execute(
    previous,
    { triggered: true, dateTime: null, regexMatches: [] },
    { ...agentContext, shortTermMemory: null, startAtToolIndex: 0, originalInput },
    (message, items) => onAgentStatus?.(message, tool, items ?? null),
  );
}
