import type { Destination } from './Destination.ts';

export type StartUpState =
  /** The splash screen shows. */
  | { phase: 'starting' }
  /** The lock view shows, during the check and after it has failed. `covered`: the screens that were open before. */
  | { phase: 'locked'; covered?: OpenState }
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
 * Open screens stay as they are, covered during a check and after one that has failed. Only a check that passes uncovers
 * them.
 */
export function next(state: StartUpState, event: StartUpEvent): StartUpState {
  switch (event.type) {
    case 'lock asked':
      return state.phase === 'starting' ? { phase: 'locked' } : state;
    case 'lock passed':
      return state.phase === 'locked' ? (state.covered ?? { phase: 'starting' }) : state;
    case 'lock failed':
      if (state.phase === 'locked') return state;
      return state.phase === 'open' ? { phase: 'locked', covered: state } : { phase: 'locked' };
    case 'first screen chosen':
      return state.phase === 'starting' ? { phase: 'open', first: event.first, withHistory: event.withHistory } : state;
  }
}
