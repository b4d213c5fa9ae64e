import { phone } from '../../../../../phone/ports/phone.ts';
import { VEYRA_EVENTS_NOTIF_CHANNEL } from '../../../../config/channels.ts';
import { interfaceLanguage } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { askForTime } from '../../../utils/tagger/askTagger.ts';
import type { MeantTime } from '../../../utils/tagger/time/readTime.ts';
import { findRecentTime } from '../findRecentTime.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { requireExactAlarms } from './requireExactAlarms.ts';
import { unquoted } from './unquoted.ts';

const HOUR = 3_600_000;
const HIGH = 4;
const NO_TIME = 'No alarm was set, as nobody has said when it shall ring. {{char}} should ask {{user}} for the time.';

const hasClockTime = ({ isWholeDay }: MeantTime) => !isWholeDay;

const alarmTime = (at: number) =>
  new Intl.DateTimeFormat(interfaceLanguage(), {
    weekday: 'short',
    day: 'numeric',
    month: 'short',
    hour: 'numeric',
    minute: '2-digit',
  }).format(at);

export class SetAlarmTool extends Tool {
  protected readonly errorPrefix = 'SetAlarmTool';
  protected override readonly hasLastingEffect = true;

  protected async run({ parameters, trigger, context, progress }: ToolStep): Promise<ToolResult> {
    const name = this.requireText(parameters.name, "'name' parameter");
    progress('Creating new alarm...');
    const title = unquoted(name);
    const found = trigger.dateTime ?? (await findRecentTime(context, hasClockTime)) ?? (await askForTime(title));
    const now = Date.now();
    if (!found || found.isWholeDay || found.start.getTime() < now - HOUR) return { output: NO_TIME };
    // The time may have passed while the model wrote its call.
    const at = Math.max(found.start.getTime(), now);
    await requireExactAlarms();
    context.abortSignal?.throwIfAborted();
    await phone.notices.schedule(
      {
        title,
        channelId: VEYRA_EVENTS_NOTIF_CHANNEL,
        category: 'alarm',
        importance: HIGH,
        pressAction: 'default',
      },
      { at },
    );
    const time = alarmTime(at);
    progress(`Created alarm: ${title}, ${time}`, [{ title, snippet: time, icon: this.icon }]);
    return { output: '' };
  }
}
