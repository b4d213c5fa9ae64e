import { setTimeout as wait } from 'node:timers/promises';
import { ConnectionError } from '../shared/outgoing.ts';
import { type FetchOptions, fetchRest, Refusal } from './fetchRest.ts';
import type { Task } from './Task.ts';

export interface FetchWholeOptions extends FetchOptions {
  /** Before each new try after a broken connection. */
  pauses: number[];
  onRetry(reason: string): void;
}

/** Tries anew after a broken connection, and gives up when a few tries in a row got no further. */
export async function fetchWhole(task: Task, path: string, options: FetchWholeOptions): Promise<void> {
  const { pauses, signal } = options;
  let furthest = task.bytesDownloaded;
  let fruitless = 0;
  for (;;) {
    let from = -1;
    try {
      return await fetchRest(task, path, {
        ...options,
        onAnswer: async (start) => {
          from = start;
          await options.onAnswer(start);
        },
      });
    } catch (error) {
      if (!(error instanceof ConnectionError) || signal.aborted) throw error;
      const reached = task.bytesDownloaded;
      fruitless = reached > furthest ? 0 : fruitless + 1;
      const pause = pauses[fruitless];
      // Every try began anew and broke at the same byte: more doesn't come.
      if (pause === undefined && from === 0 && reached > 0 && reached === furthest) {
        throw new Refusal('The server sends only a part of the file');
      }
      if (pause === undefined) throw error;
      furthest = Math.max(furthest, reached);
      options.onRetry(error.message);
      await wait(pause, undefined, { signal });
    }
  }
}
