import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { readWhole } from '../../../utils/numbers.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { textOf } from '../textOf.ts';
import { linesWithLinks, toCards, withSafePictures } from './foundPages.ts';
import { readFeedItems } from './readFeedItems.ts';

export class ParseRSSTool extends Tool {
  protected readonly errorPrefix = 'ParseRSSTool';

  protected async run({ parameters, previous, progress }: ToolStep): Promise<ToolResult> {
    const xml = this.requireText(parameters.rss_xml, "the 'rss_xml' parameter");
    const limit = readWhole(textOf(parameters.limit));
    progress(t('Parsing RSS...'));
    const cards = toCards(
      withSafePictures(await readFeedItems(xml), xml, previous),
      this.icon,
      limit > 0 ? limit : undefined,
    );
    if (!cards.length) throw new Error('No results found in RSS.');
    progress(t('Found {{count}} results.', { count: cards.length }), cards);
    return { output: linesWithLinks(cards) };
  }
}
