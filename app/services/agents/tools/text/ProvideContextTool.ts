import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { Tool, type ToolStep } from '../Tool.ts';

export class ProvideContextTool extends Tool {
  protected readonly errorPrefix = 'ProvideContextTool';

  protected async run({ parameters, progress }: ToolStep): Promise<ToolResult> {
    const context = this.requireText(parameters.context, "a 'context' parameter");
    progress(`Injecting context: ${context}`);
    return { output: context };
  }
}
