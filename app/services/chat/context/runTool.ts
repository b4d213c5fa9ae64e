import { phone } from '../../../../phone/ports/phone.ts';
import type { ScrapeWebpage } from '../../agents/tools/ITool.ts';
import { textOf } from '../../agents/tools/textOf.ts';
import type { AgentExecutionContext, OnAgentStatus, ToolResult } from './contextSources.ts';

/** After a page has loaded, its scripts may still write. */
const WAIT_FOR_PAGE_MS = 5000;

export const scrapeWebpage: ScrapeWebpage = (address, reading) =>
  phone.pages.read(address, { waitMs: WAIT_FOR_PAGE_MS, ...reading });

/** A tool's result as text for the model. */
export const outputText = ({ output }: ToolResult): string => textOf(output);

/** The same with filled placeholders, except for what the tool quotes. */
export function filledText(result: ToolResult, fill: (text: string) => string): string {
  const text = outputText(result);
  const { quoted } = result;
  const start = quoted ? text.lastIndexOf(quoted) : -1;
  if (!quoted || start < 0) return fill(text);
  return fill(text.slice(0, start)) + quoted + fill(text.slice(start + quoted.length));
}

export interface ToolRun {
  toolId: string;
  parameters: Record<string, string>;
  previous: ToolResult;
  /** The text that the first tool of the chain started from. */
  originalInput: string;
  agentContext: AgentExecutionContext;
  onAgentStatus?: OnAgentStatus;
}

/** Runs a tool for the chat itself. A failure is thrown as it was, without the name of the tool. */
export async function runTool(run: ToolRun): Promise<ToolResult> {
  const { toolId, parameters, previous, originalInput, agentContext, onAgentStatus } = run;
  const { createTool } = await import('../../agents/tools/createTool.ts');
  const record = { toolId, ai_decides_input: false, parameters, name: '', description: '', icon: '' };
  const tool = createTool(record, scrapeWebpage);
  const trigger = { triggered: true, dateTime: null, regexMatches: [] };
  const context = { ...agentContext, shortTermMemory: null, startAtToolIndex: 0, originalInput };
  return tool
    .execute(previous, trigger, context, (message, items) => onAgentStatus?.(message, tool, items ?? null))
    .catch((error: Error) => {
      throw error.cause;
    });
}
