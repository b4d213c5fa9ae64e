import type { Destination } from './Destination.ts';

export type StartUpState =
  /** The splash screen shows. */
  | { phase: 'starting' }
  /** The lock view shows, during the check and after it has failed. */
  | { phase: 'locked' }
  | { phase: 'open'; first: Destination; withHistory: boolean };

export type StartUpEvent =
  | { type: 'lock asked' | 'lock passed' | 'lock failed' }
  | { type: 'first screen chosen'; first: Destination; withHistory: boolean };

/** Open screens stay during a check, covered, and close when it fails. A locked app opens only after a check that passes. */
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
