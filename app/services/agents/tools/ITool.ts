import type { PageReading } from '../../../../phone/ports/pages.ts';
import type { InterimResult } from '../../chat/context/contextSources.ts';
import type { Tool } from './Tool.ts';

/**
 * One tool. In the catalogue the parameters are texts that describe them; in an agent they are templates, and in a
 * model's call any JSON value. Of an agent's record only id, `ai_decides_input` and parameters count.
 */
export interface ITool {
  toolId: string;
  name: string;
  description: string;
  icon: string;
  /** The agent stops and has the model write the call. */
  ai_decides_input: boolean;
  parameters: Record<string, unknown>;
}

export interface TriggerResult {
  triggered: boolean;
  /** What "{{match$0}}", "{{match$1}}" and so on stand for. */
  regexMatches: string[];
  dateTime: Date | null;
}

/** A status text, and cards when something was found. */
export type ToolProgressCallback = (message: string, items?: InterimResult[] | null) => void;

/** Gives the HTML of a web page. */
export type ScrapeWebpage = (address: string, reading?: PageReading) => Promise<string>;

export type CreateTool = (data: ITool, scrapeWebpage: ScrapeWebpage) => Tool;
