import { setTimeout as wait } from 'node:timers/promises';
import { ConnectionError } from '../shared/outgoing.ts';
import { type FetchOptions, fetchRest, type Part, Refusal } from './fetchRest.ts';

/**
 * Pauses between attempts. The last one is used for all later attempts. The others together are longer than a router's
 * restart.
 */
export const PAUSES_MS = [1_000, 2_000, 4_000, ...Array<number>(10).fill(5_000), 30_000];

export interface FetchWholeOptions extends Omit<FetchOptions, 'onAnswer' | 'onWritten'> {
  pauses: number[];
  /** Called when a response begins. */
  onAnswer(): Promise<void>;
  onWritten(): void;
  onRetry?(reason: string): void;
  /**
   * Called when the server can't be reached for a long time. Attempts then continue without a limit. Without this
   * function the download fails.
   */
  onAway?(reason: string): void;
}

/** Downloads a file and continues after connection errors. */
export async function fetchWhole(part: Part, path: string, options: FetchWholeOptions): Promise<void> {
  const { pauses, signal } = options;
  let furthest = part.bytesDownloaded;
  let fruitless = 0;
  for (;;) {
    let from = -1;
    try {
      return await fetchRest(part, path, {
        ...options,
        onAnswer: async (start) => {
          from = start;
          part.bytesDownloaded = start;
          await options.onAnswer();
        },
        onWritten: (bytes) => {
          part.bytesDownloaded += bytes;
          options.onWritten();
        },
      });
    } catch (error) {
      if (!(error instanceof ConnectionError) || signal.aborted) throw error;
      const reached = part.bytesDownloaded;
      fruitless = reached > furthest ? 0 : fruitless + 1;
      // Gives up earlier if no data has ever arrived.
      const isAway = fruitless >= (reached ? pauses.length - 1 : pauses.length / 3);
      // Every attempt restarted and failed at the same byte.
      if (isAway && from === 0 && reached > 0 && reached === furthest) {
        throw new Refusal('The server sends only a part of the file');
      }
      if (isAway && !options.onAway) throw error;
      furthest = Math.max(furthest, reached);
      if (isAway) options.onAway?.(error.message);
      else options.onRetry?.(error.message);
      await wait(isAway ? pauses.at(-1) : pauses[fruitless], undefined, { signal });
    }
  }
}
