import { setTimeout as wait } from 'node:timers/promises';
import { ConnectionError } from '../shared/outgoing.ts';
import { type FetchOptions, fetchRest, type Part, Refusal } from './fetchRest.ts';

/** Before each new try. The last holds from then on; the others together are as long as a router's restart. */
export const PAUSES_MS = [1_000, 2_000, 4_000, ...Array<number>(10).fill(5_000), 30_000];

export interface FetchWholeOptions extends Omit<FetchOptions, 'onAnswer' | 'onWritten'> {
  pauses: number[];
  /** An answer has begun: the part's facts may have changed. */
  onAnswer(): Promise<void>;
  onWritten(): void;
  onRetry?(reason: string): void;
  /** Only the last pause is left, and holds for as long as it takes. Without this the download fails then. */
  onAway?(reason: string): void;
}

/** Tries anew after a broken connection, from where it broke. */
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
      // Without any data yet, it gives up sooner.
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
