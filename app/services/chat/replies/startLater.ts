import { tellError } from '../../utils/alerts.ts';
import type { NativeChatService } from './NativeChatService.ts';

const START_DELAY_MS = 100;

/** The chat opens first, its loop starts behind it: a failure can only be shown. */
export function startLater(engine: NativeChatService, start: () => Promise<void>): void {
  setTimeout(async () => {
    if (engine.disposed) return;
    try {
      await start();
    } catch (error) {
      tellError(error);
    }
  }, START_DELAY_MS);
}
