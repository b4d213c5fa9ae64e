import { tellError } from '../../utils/alerts.ts';
import type { NativeChatService } from './NativeChatService.ts';

const START_DELAY_MS = 100;

/** Starts the engine's loop after the chat has opened. The user is told of a failure. */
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
