import { SEARCH_ENGINE_URL } from '../../../../config/services.ts';
import { t } from '../../../../i18n/translation.ts';
import type { AgentExecutionContext, ToolResult } from '../../../chat/context/contextSources.ts';
import { addressIn, hostOf, withoutCommands } from '../addresses.ts';
import type { ITool, ScrapeWebpage } from '../ITool.ts';
import { requestWithConsent } from '../requestWithConsent.ts';
import { Tool, type ToolStep } from '../Tool.ts';

export class WebScraperTool extends Tool {
  protected readonly errorPrefix = 'WebScraperTool';

  constructor(
    data: ITool,
    private readonly scrapeWebpage: ScrapeWebpage,
  ) {
    super(data);
  }

  /** Shows what is searched for, which is mostly in the address's query. */
  override transformParameters(
    output: string,
    matches: readonly string[],
    context: AgentExecutionContext,
  ): Record<string, unknown> {
    return super.transformParameters(encodeURIComponent(withoutCommands(output)), matches, context);
  }

  protected async run({ parameters, context, progress }: ToolStep): Promise<ToolResult> {
    const address = this.requireText(parameters.url, "a 'url' parameter");
    const url = addressIn(address.startsWith('www.') ? `https://${address}` : address);
    progress(t('Making web request to {{address}}...', { address: url }));
    const output = await requestWithConsent(url, context, (way) => this.scrapeWebpage(url, way), {
      template: this.parameters.url,
      isOwn: hostOf(url) === hostOf(SEARCH_ENGINE_URL),
    });
    progress(t('Obtained results from {{address}}.', { address: url }));
    return { output, isFetched: true };
  }
}
