import { phone } from '../../../../../phone/ports/phone.ts';
import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { truncate } from '../../../utils/text.ts';
import type { ITool } from '../ITool.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { textOf } from '../textOf.ts';

const SHOWN = 100;

export class EvalTool extends Tool {
  protected readonly errorPrefix = 'EvalTool';

  constructor(data: ITool) {
    super(data);
    // Starts the interpreter in advance.
    phone.evaluator.run('').catch(() => {});
  }

  protected async run({ parameters, progress }: ToolStep): Promise<ToolResult> {
    const code = this.requireText(parameters.code, "the 'code' parameter");
    progress(t('Running "eval" on input: {{code}}', { code: truncate(code, SHOWN) }));
    const value = await phone.evaluator.run(code);
    progress(t('Finished "eval".'));
    return { output: textOf(value) };
  }
}
