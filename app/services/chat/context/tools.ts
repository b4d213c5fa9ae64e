import { phone } from '../../../../phone/ports/phone.ts';
import { loadSubsystem } from '../../subsystems.ts';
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

/** Gives the HTML of a web page. */
export type ScrapeWebpage = (address: string) => Promise<string>;

export type CreateTool = (record: ToolRecord, scrapeWebpage: ScrapeWebpage) => ContextTool;

/** After a page has loaded, its scripts may still write. */
const WAIT_FOR_PAGE_MS = 5000;

export const scrapeWebpage: ScrapeWebpage = (address) => phone.pages.read(address, { waitMs: WAIT_FOR_PAGE_MS });

/** The one tool that needs no agents: it hands its text on. */
const createToolWithoutAgents: CreateTool = ({ toolId, parameters }) => {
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

/** What a tool gives, as the model reads it. */
export const outputText = ({ output }: ToolResult): string =>
  typeof output === 'string' ? output : (JSON.stringify(output) ?? '');

export interface ToolRun {
  toolId: string;
  parameters: Record<string, string>;
  previous: ToolResult;
  /** The text that the first tool of the chain started from. */
  originalInput: string;
  agentContext: AgentExecutionContext;
  onAgentStatus?: OnAgentStatus;
}

export async function runTool(run: ToolRun): Promise<ToolResult> {
  const { toolId, parameters, previous, originalInput, agentContext, onAgentStatus } = run;
  const createTool = (await loadSubsystem('createTool')) ?? createToolWithoutAgents;
  const record = { toolId, ai_decides_input: false, parameters, name: '', description: '', icon: '' };
  const tool = createTool(record, scrapeWebpage);
  return tool.execute(
    previous,
    { triggered: true, dateTime: null, regexMatches: [] },
    { ...agentContext, shortTermMemory: null, startAtToolIndex: 0, originalInput },
    (message, items) => onAgentStatus?.(message, tool, items ?? null),
  );
}
