import { Suspense } from 'react';
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { lazyScreen } from '../components/navigation/lazyScreen.tsx';
import type { Target } from '../components/navigation/routes.ts';

const taken = createStore<{ text?: string }>(() => ({}));

/** A text came from outside while the app is open. */
export const takeText = (text: string | undefined): void => taken.setState({ text });

const QuickActions = lazyScreen(async () => ({
  default: (await import('../screens/welcome/QuickActions.tsx')).QuickActions,
}));

/** Asks over whatever is open what to do with it. */
export function SharedText({ navigate }: { navigate: (target: Target) => void }) {
  const { text } = useStore(taken);
  if (!text) return null;
  return (
    <Suspense>
      <QuickActions
        text={text}
        onClose={() => takeText(undefined)}
        onChat={(params) => navigate({ screen: 'ChatScreen', params })}
      />
    </Suspense>
  );
}
