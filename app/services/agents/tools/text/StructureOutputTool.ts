import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { joinWithinRoom } from '../../calls/joinWithinRoom.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { textOf } from '../textOf.ts';

const IN_WORDS = 'Write the whole reply in exactly the form that this BNF grammar describes, without any other word:';

export class StructureOutputTool extends Tool {
  protected readonly errorPrefix = 'StructuredOutputTool';

  protected async run({ parameters, previous, context, progress }: ToolStep): Promise<ToolResult> {
    const grammar = this.requireText(parameters.grammar, "a 'grammar' parameter");
    progress(t('Structuring output via BNF grammar...'));
    if (!context.ignoresGrammars) return { output: previous.output, grammar };
    return { output: joinWithinRoom(textOf(previous.output), `${IN_WORDS}\n${grammar}`, context.room), grammar };
  }
}
