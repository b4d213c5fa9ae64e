import { phone } from '../../../../../phone/ports/phone.ts';
import { interfaceLanguage, t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { alarmCard } from '../../../notifications/alarms.ts';
import { askForTime } from '../../../utils/tagger/askTagger.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { wordsOfWish } from '../wordsOfWish.ts';
import { justSet } from './justSet.ts';
import { requireExactAlarms } from './requireExactAlarms.ts';

export class SetTimerTool extends Tool {
  protected readonly errorPrefix = 'SetTimerTool';
  override readonly hasLastingEffect = true;

  protected async run({ trigger, context, progress }: ToolStep): Promise<ToolResult> {
    progress(t('Setting timer...'));
    const dateTime = trigger.dateTime ?? (await askForTime(wordsOfWish(trigger, context)));
    if (!dateTime || dateTime.isWholeDay) throw new Error('Could not determine timer time from input.');
    const same = justSet(context, dateTime.start.getTime());
    if (same) {
      progress(same.title, [same]);
      return { output: '' };
    }
    await requireExactAlarms();
    context.abortSignal?.throwIfAborted();
    const seconds = Math.floor((dateTime.start.getTime() - Date.now()) / 1000);
    const title = t('Timer set by Veyra');
    const id = await phone.AgentOSIntegrations.setTimer(seconds, title);
    const time = dateTime.start.toLocaleTimeString(interfaceLanguage());
    const card = { ...alarmCard(id, title, dateTime.start.getTime()), snippet: time, icon: this.icon };
    progress(t('Created timer: {{time}}', { time }), [card]);
    return { output: '' };
  }
}
