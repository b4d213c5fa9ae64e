import { useCallback, useSyncExternalStore } from 'react';
import type { StoreApi } from 'zustand/vanilla';
import type { ChatMessage, ChatState } from '../../services/chat/turns/ChatState.ts';

const nothing = () => {};

/** After each rendering the page has this many times as long for everything else. */
const REST = 2;

/**
 * The reply that is being written, updated as often as the device can render it smoothly. Null for all other rows, which
 * must not be notified of every piece.
 */
export function useStreamingReply(
  store: Pick<StoreApi<ChatState>, 'getState' | 'subscribe'>,
  isGrowing: boolean,
): ChatMessage | null {
  const subscribe = useCallback(
    (onChange: () => void) => {
      if (!isGrowing) return nothing;
      let timer = 0;
      let frame = 0;
      let restsUntil = 0;
      const draw = () => {
        timer = 0;
        const begun = performance.now();
        onChange();
        // Rendered by then.
        setTimeout(() => {
          const now = performance.now();
          restsUntil = now + REST * (now - begun);
        });
      };
      const stop = store.subscribe(() => {
        timer ||= window.setTimeout(() => {
          frame = requestAnimationFrame(draw);
        }, restsUntil - performance.now());
      });
      return () => {
        stop();
        clearTimeout(timer);
        cancelAnimationFrame(frame);
      };
    },
    [store, isGrowing],
  );
  return useSyncExternalStore(subscribe, () => (isGrowing ? store.getState().streaming : null));
}
