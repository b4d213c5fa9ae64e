import type { Destination } from './Destination.ts';

/** What the app shows as a whole. */
export type StartUpState =
  /** The splash: storage is being prepared, or the first screen chosen. */
  | { phase: 'starting' }
  /** The lock view: the phone asks who it is, or the answer was wrong. */
  | { phase: 'locked' }
  /** The screens, from the first one on. */
  | { phase: 'open'; first: Destination; withHistory: boolean };

export type StartUpEvent =
  | { type: 'lock asked' | 'lock passed' | 'lock failed' }
  | { type: 'first screen chosen'; first: Destination; withHistory: boolean };

/** Screens that are open stay while the lock asks, and close when it fails. Nothing opens a locked app but its lock. */
export function next(state: StartUpState, event: StartUpEvent): StartUpState {
  switch (event.type) {
    case 'lock asked':
      return state.phase === 'open' ? state : { phase: 'locked' };
    case 'lock passed':
      return state.phase === 'locked' ? { phase: 'starting' } : state;
    case 'lock failed':
      return { phase: 'locked' };
    case 'first screen chosen':
      return state.phase === 'starting' ? { phase: 'open', first: event.first, withHistory: event.withHistory } : state;
  }
}
