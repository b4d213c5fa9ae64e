/*
 * Turns the loading state of the engine into a share for the bar and words for the message field.
 * Failures come first, then a download, then plain loading, so the first state that applies
 * decides the text.
 */
import { useStore } from 'zustand';
import type { StoreApi } from 'zustand/vanilla';
import { NO_ANSWER } from '../../../phone/ports/PendingCalls.ts';
import { t } from '../../i18n/translation.ts';
import type { ChatState } from '../../services/chat/turns/ChatState.ts';
import { findRemedy, type Remedy } from '../../services/chat/turns/engineFailures.ts';

/** The bar is full a little before the model is ready. */
const BAR = 1.1;

/** `left`: the remaining seconds as a text; "" when unknown. */
export function useProgress(store: StoreApi<ChatState>) {
  // A progress of 0.5 gives a share of 0.55, and 1 is passed at about 0.91. The share isn't capped
  // here.
  const progress = useStore(store, (state) => state.loadProgress);
  const seconds = useStore(store, (state) => state.loadEstimate);
  return { share: progress * BAR, left: seconds > 0 ? ` ${t('(ETA {{seconds}}s)', { seconds })}` : '' };
}

/**
 * Remedies without an entry, such as "context length", get the general error text.
 */
const WAYS: Partial<Record<Remedy, string>> = {
  login: 'Login',
  model: 'Choose a model',
  'mini-app': 'Browse Apps',
};

/** With the texts for the message field. */
export function useLoading(store: StoreApi<ChatState>) {
  const { share, left } = useProgress(store);
  const hasFailed = useStore(store, (state) => state.engineError !== null);
  const isDeviceGone = useStore(store, (state) => state.engineError?.includes(NO_ANSWER));
  const remedy = useStore(store, ({ engineError }) => findRemedy(engineError));
  const isDownloading = useStore(store, (state) => state.isDownloading);
  // Has to come before the general failure, which is also true in this case and would hide the
  // more exact words.
  if (isDeviceGone) return { hasFailed, words: t(NO_ANSWER) };
  if (hasFailed) return { hasFailed, words: t((remedy && WAYS[remedy]) ?? 'Error starting REPL') };
  if (isDownloading) return { hasFailed, share, words: t('Downloading model...') };
  return {
    hasFailed,
    share,
    words: `${t('Loading model...')}${left}`,
    detail: t('(Only loads slowly the first time)'),
  };
}
