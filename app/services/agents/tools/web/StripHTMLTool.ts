import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { askHtml } from '../html/askHtml.ts';
import { Tool, type ToolStep } from '../Tool.ts';

export class StripHTMLTool extends Tool {
  protected readonly errorPrefix = 'StripHTMLTool';

  protected async run({ parameters, progress }: ToolStep): Promise<ToolResult> {
    const html = this.requireText(parameters.html, "a 'html' parameter");
    progress(t('Stripping HTML from input...'));
    const output = await askHtml('stripHtml', html);
    if (!output) throw new Error('The page has no text.');
    return { output };
  }
}
