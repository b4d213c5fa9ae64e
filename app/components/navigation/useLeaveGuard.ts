import { useEffect } from 'react';

interface Removal {
  preventDefault(): void;
}

interface GuardedScreen {
  addListener(event: 'beforeRemove', listener: (removal: Removal) => void): () => void;
}

/** Before the screen goes, `work` saves what it holds. It stays when that isn't possible yet. */
export function useLeaveGuard(navigation: GuardedScreen, work: { leave(): boolean }): void {
  useEffect(
    () =>
      navigation.addListener('beforeRemove', (removal) => {
        if (!work.leave()) removal.preventDefault();
      }),
    [navigation, work],
  );
}
