import { useEffect } from 'react';
import { phone } from '../../../phone/ports/phone.ts';

interface Removal {
  preventDefault(): void;
}

interface GuardedScreen {
  addListener(event: 'beforeRemove', listener: (removal: Removal) => void): () => void;
}

interface Work {
  /** Saves what can be saved. False: something can't. */
  keep(): boolean;
  /** The same, and the user is told. */
  leave(): boolean;
}

/**
 * Before the screen goes, `work` saves what it holds. It stays when that isn't possible yet. A page that is out of view
 * may be gone without another word.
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
