import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { Tool, type ToolStep } from '../Tool.ts';

export class ProvideContextTool extends Tool {
  protected readonly errorPrefix = 'ProvideContextTool';

  protected async run({ parameters, progress }: ToolStep): Promise<ToolResult> {
    const context = this.requireText(parameters.context, "a 'context' parameter");
    progress(t('Injecting context: {{text}}', { text: context }));
    return { output: context };
  }
}
