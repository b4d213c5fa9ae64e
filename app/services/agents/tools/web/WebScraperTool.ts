import type { AgentExecutionContext, ToolResult } from '../../../chat/context/contextSources.ts';
import type { ITool, ScrapeWebpage } from '../ITool.ts';
import { reachOutside } from '../reachOutside.ts';
import { Tool, type ToolStep } from '../Tool.ts';

export class WebScraperTool extends Tool {
  protected readonly failsAs = 'WebScraperTool';

  constructor(
    data: ITool,
    private readonly scrapeWebpage: ScrapeWebpage,
  ) {
    super(data);
  }

  /** What is looked for mostly stands in the address's query. */
  override transformParameters(
    output: string,
    matches: readonly string[],
    context: AgentExecutionContext,
  ): Record<string, unknown> {
    return super.transformParameters(encodeURIComponent(output), matches, context);
  }

  protected async run({ parameters, context, progress }: ToolStep): Promise<ToolResult> {
    const url = this.needed(parameters.url, "a 'url' parameter");
    progress(`Making web request to ${url}...`);
    const output = await reachOutside(url, context, (way) => this.scrapeWebpage(url, way));
    progress(`Obtained results from ${url}.`);
    return { output };
  }
}
