/*
 * Serves the app's state by passing reads and listeners on to `activity`.
 */
import type { AppState } from '../ports/appState.ts';
import { activity } from './activity.ts';

export const appState: AppState = {
  current: async () => activity.now,
  on: (event, listener) => activity.on(event, listener),
};
