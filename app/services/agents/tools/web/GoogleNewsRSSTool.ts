import { phone } from '../../../../../phone/ports/phone.ts';
import { NEWS_SERVICE_URL } from '../../../../config/services.ts';
import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { withinAMinute } from '../requestWithConsent.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { linesWithLinks, toCards } from './foundPages.ts';
import { readFeedItems } from './readFeedItems.ts';

export class GoogleNewsRSSTool extends Tool {
  protected readonly errorPrefix = 'GoogleNewsRSSTool';

  protected async run({ context, progress }: ToolStep): Promise<ToolResult> {
    progress(t('Getting latest articles from Google News...'));
    const feed = await withinAMinute(context.abortSignal, (signal) =>
      phone.http.request({ url: `${NEWS_SERVICE_URL}/rss`, signal }),
    );
    if (!feed.ok) throw new Error(`Failed to fetch data. Status: ${feed.status}`);
    progress(t('Parsing Google News results...'));
    const cards = toCards(await readFeedItems(feed.body), this.icon);
    if (!cards.length) throw new Error('No articles found in Google News RSS feed.');
    progress(t('Found {{count}} news articles.', { count: cards.length }), cards);
    const news = `Latest news from Google News after searching the web:\n\n${linesWithLinks(cards)}`;
    return { output: `${news}\n\nGive these results to {{user}}.` };
  }
}
