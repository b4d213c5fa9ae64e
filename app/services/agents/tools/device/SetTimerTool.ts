import { phone } from '../../../../../phone/ports/phone.ts';
import { interfaceLanguage, t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { requireExactAlarms } from './requireExactAlarms.ts';

export class SetTimerTool extends Tool {
  protected readonly errorPrefix = 'SetTimerTool';

  protected async run({ trigger: { dateTime }, context, progress }: ToolStep): Promise<ToolResult> {
    progress('Setting timer...');
    if (!dateTime) throw new Error('Could not determine timer time from input.');
    await requireExactAlarms();
    context.abortSignal?.throwIfAborted();
    const seconds = Math.floor((dateTime.start.getTime() - Date.now()) / 1000);
    const title = t('Timer set by Veyra');
    await phone.AgentOSIntegrations.setTimer(seconds, title);
    const card = { title, snippet: dateTime.start.toLocaleTimeString(interfaceLanguage()), icon: this.icon };
    progress(`Created timer: ${dateTime.start.toLocaleDateString()} ${dateTime.start.toLocaleTimeString()}`, [card]);
    return { output: '' };
  }
}
