import { useCallback, useSyncExternalStore } from 'react';
import type { ChatMessage } from '../../services/chat/session/ChatSessionState.ts';
import type { ChatView } from './ChatView.ts';

const nothing = () => {};

/**
 * The reply that is being written, drawn once a frame however fast it comes. Null for all other rows: thousands of them
 * must not hear every piece.
 */
export function useGrowing({ session: { store } }: ChatView, isGrowing: boolean): ChatMessage | null {
  const subscribe = useCallback(
    (onChange: () => void) => {
      if (!isGrowing) return nothing;
      let frame = 0;
      const stop = store.subscribe(() => {
        frame ||= requestAnimationFrame(() => {
          frame = 0;
          onChange();
        });
      });
      return () => {
        stop();
        cancelAnimationFrame(frame);
      };
    },
    [store, isGrowing],
  );
  return useSyncExternalStore(subscribe, () => (isGrowing ? store.getState().streaming : null));
}
