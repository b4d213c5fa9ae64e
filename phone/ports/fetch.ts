import type { Events } from './events.ts';

export type FetchStatus = 'available' | 'restricted' | 'denied';

/** The periodic background fetch. */
export interface Fetch extends Events<{ fetch: { taskId: string }; timeout: { taskId: string } }> {
  configure(options: { minimumMinutes: number }): Promise<FetchStatus>;
  status(): Promise<FetchStatus>;
  finish(taskId: string): Promise<void>;
}
