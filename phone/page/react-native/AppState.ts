/*
 * Presents the page's `activity` as React Native's AppState. Only `change` is passed on; other
 * events get a subscription that does nothing.
 */
import type { AppStateEvent, AppStateStatus } from 'react-native';
import { activity } from '../activity.ts';

export const AppState = {
  isAvailable: true,
  get currentState(): AppStateStatus {
    return activity.now;
  },
  addEventListener(event: AppStateEvent, listener: (state: AppStateStatus) => void) {
    const remove = event === 'change' ? activity.on('change', (state) => listener(state)) : () => {};
    return { remove };
  },
};
