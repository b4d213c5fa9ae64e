import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { askHtml } from '../html/askHtml.ts';
import { Tool, type ToolStep } from '../Tool.ts';

export class StripHTMLTool extends Tool {
  protected readonly failsAs = 'StripHTMLTool';

  protected async run({ parameters, progress }: ToolStep): Promise<ToolResult> {
    const html = this.needed(parameters.html, "a 'html' parameter");
    progress('Stripping HTML from input...');
    return { output: await askHtml('stripHtml', html) };
  }
}
