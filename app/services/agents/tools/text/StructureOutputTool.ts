import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { Tool, type ToolStep } from '../Tool.ts';

export class StructureOutputTool extends Tool {
  protected readonly failsAs = 'StructuredOutputTool';

  protected async run({ parameters, previous, progress }: ToolStep): Promise<ToolResult> {
    const grammar = this.needed(parameters.grammar, "a 'grammar' parameter");
    progress('Structuring output via BNF grammar...');
    return { output: previous.output, grammar };
  }
}
