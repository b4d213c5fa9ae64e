import type { StoreApi } from 'zustand/vanilla';
import { tellError } from '../utils/alerts.ts';

/**
 * Shows a change at once and stores it. If that fails, tells the user and undoes the change, unless the value has been
 * changed again. Gives whether it was stored.
 */
export async function showAndStore<State extends object>(
  state: StoreApi<State>,
  changes: Partial<State>,
  store: () => Promise<void>,
): Promise<boolean> {
  const before = state.getState();
  state.setState(changes);
  try {
    await store();
    return true;
  } catch (error) {
    const now = state.getState();
    const names = (Object.keys(changes) as (keyof State)[]).filter((name) => now[name] === changes[name]);
    state.setState(Object.fromEntries(names.map((name) => [name, before[name]])) as Partial<State>);
    tellError(error);
    return false;
  }
}
