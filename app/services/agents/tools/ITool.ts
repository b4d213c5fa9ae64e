import type { PageReading } from '../../../../phone/ports/pages.ts';
import type { InterimResult } from '../../chat/context/contextSources.ts';
import type { MeantTime } from '../../utils/tagger/time/readTime.ts';
import type { Tool } from './Tool.ts';

/**
 * A tool. `parameters` has descriptions in `TOOLS`, templates in an agent, and any JSON values in a model's call. An agent
 * uses only the id, `ai_decides_input` and the parameters.
 */
export interface ITool {
  toolId: string;
  name: string;
  description: string;
  icon: string;
  /** The model writes the call, and the agent waits for it. */
  ai_decides_input: boolean;
  parameters: Record<string, unknown>;
}

export interface TriggerResult {
  triggered: boolean;
  /** Values of "{{match$0}}", "{{match$1}}" and so on. */
  regexMatches: string[];
  /** The day or time that the text means. */
  dateTime: MeantTime | null;
  /** The user has been asked when, and hasn't said it yet. */
  isTimeAsked?: boolean;
  /** A call of the model has fired it, not words. */
  isByCall?: boolean;
  /** What the user has asked for, over several messages. */
  words?: string;
}

/** Gets a status text, and cards if something was found. */
export type ToolProgressCallback = (message: string, items?: InterimResult[] | null) => void;

/** Gives the HTML of a web page. */
export type ScrapeWebpage = (address: string, reading?: PageReading) => Promise<string>;

export type CreateTool = (data: ITool, scrapeWebpage: ScrapeWebpage) => Tool;
