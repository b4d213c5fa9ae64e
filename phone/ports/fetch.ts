import type { Events } from './events.ts';

export type FetchStatus = 'available' | 'restricted' | 'denied';

/** The periodic background fetch. If the last successful one is older than the interval, the next one starts soon. */
export interface Fetch extends Events<{ fetch: { taskId: string }; timeout: { taskId: string } }> {
  configure(options: { minimumMinutes: number }): Promise<FetchStatus>;
  status(): Promise<FetchStatus>;
  /** With `hasWorked: false` the fetch is repeated after the next `configure`. */
  finish(taskId: string, hasWorked?: boolean): Promise<void>;
}
