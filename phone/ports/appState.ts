/*
 * Reports whether the app is active, on request and through `change` events.
 */
import type { Events } from './events.ts';

export type AppActivity = 'active' | 'background';

export interface AppState extends Events<{ change: AppActivity }> {
  current(): Promise<AppActivity>;
}
