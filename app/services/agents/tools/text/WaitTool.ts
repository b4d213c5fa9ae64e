import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { readWhole } from '../../../utils/numbers.ts';
import { sleep } from '../../../utils/values.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { textOf } from '../textOf.ts';

/** The maximum delay of `setTimeout`: longer ones would end at once. */
const TIMEOUT_MS = 2 ** 31 - 1;

export class WaitTool extends Tool {
  protected readonly errorPrefix = 'WaitTool';

  protected async run({ parameters, progress }: ToolStep): Promise<ToolResult> {
    const ms = readWhole(textOf(parameters.timeMs));
    if (Number.isNaN(ms))
      throw new Error(`Tool ${this.toolId} requires the 'timeMs' parameter that is a valid number.`);
    progress(t('Waiting for {{ms}} milliseconds...', { ms }));
    await sleep(Math.min(ms, TIMEOUT_MS));
    return { output: '' };
  }
}
