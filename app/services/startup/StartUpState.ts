import type { Destination } from './Destination.ts';

export type StartUpState =
  /** The splash screen shows. */
  | { phase: 'starting' }
  /** The lock view shows, during the check and after it has failed. `closed`: what the failure has closed. */
  | { phase: 'locked'; closed?: OpenState }
  | OpenState;

interface OpenState {
  phase: 'open';
  first: Destination;
  withHistory: boolean;
}

export type StartUpEvent =
  | { type: 'lock asked' | 'lock passed' | 'lock failed' }
  | { type: 'first screen chosen'; first: Destination; withHistory: boolean };

/**
 * Open screens stay during a check, covered. They close when it fails, and open again after a check that passes. Nothing
 * else opens a locked app.
 */
export function next(state: StartUpState, event: StartUpEvent): StartUpState {
  switch (event.type) {
    case 'lock asked':
      return state.phase === 'starting' ? { phase: 'locked' } : state;
    case 'lock passed':
      return state.phase === 'locked' ? (state.closed ?? { phase: 'starting' }) : state;
    case 'lock failed':
      if (state.phase === 'locked') return state;
      return state.phase === 'open' ? { phase: 'locked', closed: state } : { phase: 'locked' };
    case 'first screen chosen':
      return state.phase === 'starting' ? { phase: 'open', first: event.first, withHistory: event.withHistory } : state;
  }
}
