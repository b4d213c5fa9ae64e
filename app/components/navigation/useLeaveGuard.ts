import { useEffect } from 'react';
import { phone } from '../../../phone/ports/phone.ts';

interface Removal {
  preventDefault(): void;
}

interface GuardedScreen {
  addListener(event: 'beforeRemove', listener: (removal: Removal) => void): () => void;
}

interface Work {
  /** Saves all valid values. Returns false if there are invalid ones. */
  keep(): boolean;
  /** Like `keep`, and tells the user about invalid values. */
  leave(): boolean;
}

/**
 * Saves the values of a screen before it closes. The screen stays open if some are invalid. Also saves when the app
 * goes to the background, because the browser may close it there.
 */
export function useLeaveGuard(navigation: GuardedScreen, work: Work): void {
  useEffect(
    () =>
      phone.appState.on('change', (state) => {
        if (state === 'background') work.keep();
      }),
    [work],
  );
  useEffect(
    () =>
      navigation.addListener('beforeRemove', (removal) => {
        if (!work.leave()) removal.preventDefault();
      }),
    [navigation, work],
  );
}
