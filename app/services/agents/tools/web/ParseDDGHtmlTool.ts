import { SEARCH_ENGINE_URL } from '../../../../config/services.ts';
import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { askHtml } from '../html/askHtml.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { reportPages, withSafePictures } from './foundPages.ts';

export class ParseDDGHtmlTool extends Tool {
  protected readonly errorPrefix = 'ParseDDGHtmlTool';

  protected async run({ parameters, previous, progress }: ToolStep): Promise<ToolResult> {
    const html = this.requireText(parameters.html, "the 'html' parameter");
    progress(t('Parsing DuckDuckGo HTML...'));
    const found = await askHtml('findSearchResults', { html, base: SEARCH_ENGINE_URL });
    return reportPages(withSafePictures(found, html, previous), this.icon, progress);
  }
}
