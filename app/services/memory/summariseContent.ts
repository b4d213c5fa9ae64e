import { mayWriteOver } from '../chat/writeText.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { tell, tellError } from '../utils/alerts.ts';
import { sleep } from '../utils/values.ts';
import { LongTermMemoryService } from './LongTermMemoryService.ts';

/** Lets the page show that it is busy before the work begins. */
const DRAW_DELAY_MS = 100;

/** Summarises the text of a field. Undefined when the field keeps it. */
export async function summariseContent(text: string, setBusy: (isBusy: boolean) => void): Promise<string | undefined> {
  const apps = await UserSettingsService.getEnabledApps();
  if (!apps.includes('LongTermMemoryScreen')) {
    tell('Error summarising content', 'Please enabled the Long-term Memory mini-app to summarise this content');
    return undefined;
  }
  // The summary takes its place.
  if (!text || !(await mayWriteOver(text))) return undefined;
  setBusy(true);
  try {
    await sleep(DRAW_DELAY_MS);
    return await LongTermMemoryService.summarise(text);
  } catch (error) {
    tellError(error);
    return undefined;
  } finally {
    setBusy(false);
  }
}
