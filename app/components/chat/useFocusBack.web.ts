import { useEffect } from 'react';
import type { StoreApi } from 'zustand/vanilla';

/** Dialogs have faded out by then. */
const GONE_AFTER_MS = 500;

/**
 * A dialog gives the focus back to what opened it. When that was a sheet or a menu, gone by then, the focus returns to
 * where it was in the chat.
 */
export function useFocusBack({ store }: { store: Pick<StoreApi<{ overlay: object | null }>, 'subscribe'> }): void {
  useEffect(() => {
    let last: HTMLElement | undefined;
    const remember = ({ target }: FocusEvent) => {
      if (target instanceof HTMLElement && !target.closest('[aria-modal="true"]')) last = target;
    };
    document.addEventListener('focusin', remember);
    const stop = store.subscribe(({ overlay }, before) => {
      if (overlay || !before.overlay) return;
      setTimeout(() => {
        if (document.activeElement === document.body) last?.focus();
      }, GONE_AFTER_MS);
    });
    return () => {
      document.removeEventListener('focusin', remember);
      stop();
    };
  }, [store]);
}
