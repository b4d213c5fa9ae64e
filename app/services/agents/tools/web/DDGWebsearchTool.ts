import { SEARCH_ENGINE_URL } from '../../../../config/services.ts';
import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { withoutCommands } from '../addresses.ts';
import { askHtml } from '../html/askHtml.ts';
import { ENOUGH_RESULTS } from '../html/searchResults.ts';
import type { ITool, ScrapeWebpage } from '../ITool.ts';
import { withinAMinute } from '../requestWithConsent.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { reportPages } from './foundPages.ts';

const NO_ANSWER = "The search engine didn't answer. Try again later.";

export class DDGWebsearchTool extends Tool {
  protected readonly errorPrefix = 'DDGWebsearchTool';

  constructor(
    data: ITool,
    private readonly scrapeWebpage: ScrapeWebpage,
  ) {
    super(data);
  }

  protected async run({ parameters, context, progress }: ToolStep): Promise<ToolResult> {
    const query = withoutCommands(this.requireText(parameters.query, "the 'query' parameter"));
    progress(t('Searching DuckDuckGo...'));
    const address = `${SEARCH_ENGINE_URL}/?q=${encodeURIComponent(query)}&va=e&ia=web`;
    const html = await withinAMinute(context.abortSignal, (signal) =>
      this.scrapeWebpage(address, { signal, until: ENOUGH_RESULTS }),
    );
    const found = await askHtml('findSearchResults', { html, base: SEARCH_ENGINE_URL });
    // Instead of results it may ask whether a person is searching.
    if (!found.length && !/no (?:more )?results/i.test(html)) throw new Error(NO_ANSWER);
    return reportPages(found, this.icon, progress);
  }
}
