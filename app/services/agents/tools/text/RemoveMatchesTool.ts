import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { Tool, type ToolStep } from '../Tool.ts';

export class RemoveMatchesTool extends Tool {
  protected readonly failsAs = 'RemoveMatchesTool';

  protected async run({ parameters, trigger, progress }: ToolStep): Promise<ToolResult> {
    const input = this.needed(parameters.input, "a 'input' parameter");
    progress('Removing matches within the input...');
    return { output: trigger.regexMatches.reduce(without, input) };
  }
}

/** Without a text, in whatever case it stands. */
function without(text: string, match: string): string {
  const literally = match.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');
  return literally ? text.replace(new RegExp(literally, 'gi'), '') : text;
}
