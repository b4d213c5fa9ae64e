import { phone } from '../../../../../phone/ports/phone.ts';
import { VEYRA_EVENTS_NOTIF_CHANNEL } from '../../../../config/channels.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { askTagger } from '../../../utils/tagger/askTagger.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { requireExactAlarms } from './requireExactAlarms.ts';
import { unquoted } from './unquoted.ts';

const HOUR = 3_600_000;
const HIGH = 4;

export class SetAlarmTool extends Tool {
  protected readonly failsAs = 'SetAlarmTool';

  protected async run({ parameters, trigger, progress }: ToolStep): Promise<ToolResult> {
    const name = this.needed(parameters.name, "'name' parameter");
    progress('Creating new alarm...');
    const title = unquoted(name);
    const found = trigger.dateTime ?? (await askTagger('findComingDate', title));
    const now = Date.now();
    const at = found && found.getTime() >= now ? found.getTime() : now + HOUR;
    await requireExactAlarms();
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
    progress(`Created alarm: ${title}`);
    return { output: '' };
  }
}
