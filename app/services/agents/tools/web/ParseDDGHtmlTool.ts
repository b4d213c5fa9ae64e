import { SEARCH_ENGINE_URL } from '../../../../config/services.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { askHtml } from '../html/askHtml.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { tellFound } from './foundPages.ts';

export class ParseDDGHtmlTool extends Tool {
  protected readonly failsAs = 'ParseDDGHtmlTool';

  protected async run({ parameters, progress }: ToolStep): Promise<ToolResult> {
    const html = this.needed(parameters.html, "the 'html' parameter");
    progress('Parsing DuckDuckGo HTML...');
    return tellFound(await askHtml('findSearchResults', { html, base: SEARCH_ENGINE_URL }), this.icon, progress);
  }
}
