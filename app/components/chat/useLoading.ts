import { useStore } from 'zustand';
import type { StoreApi } from 'zustand/vanilla';
import type { ChatState } from '../../services/chat/turns/ChatState.ts';
import { useTranslation } from '../text/Translation.tsx';

/** The bar reaches the end a little before the model is ready. */
const BAR = 1.1;

/** How far the model has loaded, and the seconds left in words; "" when nobody knows. */
export function useProgress(store: StoreApi<ChatState>) {
  const { t } = useTranslation();
  const progress = useStore(store, (state) => state.loadProgress);
  const seconds = useStore(store, (state) => state.loadEstimate);
  return { share: progress * BAR, left: seconds > 0 ? ` ${t('(ETA {{seconds}}s)', { seconds })}` : '' };
}

/** The same for who waits until he can write. */
export function useLoading(store: StoreApi<ChatState>) {
  const { t } = useTranslation();
  const { share, left } = useProgress(store);
  const hasFailed = useStore(store, (state) => state.engineError !== null);
  const isDownloading = useStore(store, (state) => state.isDownloading);
  if (hasFailed) return { hasFailed, words: t('Error starting REPL') };
  if (isDownloading) return { hasFailed, share, words: t('Downloading model...') };
  return {
    hasFailed,
    share,
    words: `${t('Loading model...')}${left}`,
    detail: t('(Only loads slowly the first time)'),
  };
}
