import { Suspense } from 'react';
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { ErrorBoundary } from '../components/layout/ErrorBoundary.tsx';
import { lazyScreen } from '../components/navigation/lazyScreen.tsx';
import type { Target } from '../components/navigation/routes.ts';
import { jsExceptionHandler } from '../services/startup/crashLog.ts';

const shared = createStore<{ text?: string }>(() => ({}));

/** Call this with a text from another app while this app is open. */
export const setSharedText = (text: string | undefined): void => shared.setState({ text });

const QuickActions = lazyScreen(async () => ({
  default: (await import('../screens/welcome/QuickActions.tsx')).QuickActions,
}));

/** Asks what to do with the text, over the current screen. */
export function SharedText({ navigate }: { navigate: (target: Target) => void }) {
  const { text } = useStore(shared);
  if (!text) return null;
  return (
    <ErrorBoundary onFailure={tellAndClose} fallback={() => null}>
      <Suspense>
        <QuickActions
          text={text}
          onClose={() => setSharedText(undefined)}
          onChat={(params) => navigate({ screen: 'ChatScreen', params })}
        />
      </Suspense>
    </ErrorBoundary>
  );
}

function tellAndClose(error: Error): void {
  jsExceptionHandler(error, true);
  setSharedText(undefined);
}
