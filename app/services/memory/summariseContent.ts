import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { tell, tellError } from '../utils/alerts.ts';
import { sleep } from '../utils/values.ts';
import { LongTermMemoryService } from './LongTermMemoryService.ts';

/** The page shows that it is busy before the work begins. */
const DRAWN_AFTER_MS = 100;

/** The same in fewer words. Undefined when there is nothing to shorten, or nobody who can. */
export async function summariseContent(text: string, setBusy: (isBusy: boolean) => void): Promise<string | undefined> {
  const apps = await UserSettingsService.getEnabledApps();
  if (!apps.includes('LongTermMemoryScreen')) {
    tell('Error summarising content', 'Please enabled the Long-term Memory mini-app to summarise this content');
    return undefined;
  }
  if (!text) return undefined;
  setBusy(true);
  try {
    await sleep(DRAWN_AFTER_MS);
    return await LongTermMemoryService.summarise(text);
  } catch (error) {
    tellError(error);
    return undefined;
  } finally {
    setBusy(false);
  }
}
