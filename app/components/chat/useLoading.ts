import { useStore } from 'zustand';
import type { StoreApi } from 'zustand/vanilla';
import type { ChatState } from '../../services/chat/turns/ChatState.ts';
import { useTranslation } from '../text/Translation.tsx';

/** The bar reaches the end a little before the model is ready. */
const BAR = 1.1;

/** How far the model has loaded, in words and as a share. */
export function useLoading(store: StoreApi<ChatState>) {
  const { t } = useTranslation();
  const progress = useStore(store, (state) => state.loadProgress);
  const estimate = useStore(store, (state) => state.loadEstimate);
  const hasFailed = useStore(store, (state) => state.engineError !== null);
  if (hasFailed) return { hasFailed, words: t('Error starting REPL') };
  const left = estimate > 0 ? ` ${t('(ETA {{seconds}}s)', { seconds: estimate })}` : '';
  return {
    hasFailed,
    share: progress * BAR,
    words: `${t('Loading model...')}${left}`,
    detail: t('(Only loads slowly the first time)'),
  };
}
