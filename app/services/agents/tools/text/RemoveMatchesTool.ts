import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { Tool, type ToolStep } from '../Tool.ts';

export class RemoveMatchesTool extends Tool {
  protected readonly errorPrefix = 'RemoveMatchesTool';

  protected async run({ parameters, trigger, progress }: ToolStep): Promise<ToolResult> {
    const input = this.requireText(parameters.input, "a 'input' parameter");
    progress(t('Removing matches within the input...'));
    return { output: trigger.regexMatches.reduce(without, input) };
  }
}

/** Ignores case. */
function without(text: string, match: string): string {
  const literally = match.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');
  return literally ? text.replace(new RegExp(literally, 'gi'), '') : text;
}
