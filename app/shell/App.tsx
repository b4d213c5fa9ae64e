import { useEffect, useState } from 'react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { useStore } from 'zustand';
import { GlobalStateProvider } from '../components/GlobalState.tsx';
import { lazyScreen } from '../components/navigation/lazyScreen.tsx';
import { useReloadWarning } from '../components/navigation/useReloadWarning.web.ts';
import { paintings } from '../services/imagegen/paintings.ts';
import { registerBackgroundFetch } from '../services/tasks/backgroundFetch.ts';
import { tell } from '../services/utils/alerts.ts';
import { VeyraNavContainer } from './VeyraNavContainer.tsx';

/** Delay for tasks that can wait until the first screen is visible. */
const LATER_MS = 1000;

const UpgradeNotices = lazyScreen(() => import('../screens/settings/UpgradeNotices.tsx'));

/** The main interface. */
export function App() {
  const [isLater, setLater] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => {
      setLater(true);
      registerBackgroundFetch().catch(tellFailure);
      deleteOldPickedFiles().catch(console.warn);
    }, LATER_MS);
    return () => clearTimeout(timer);
  }, []);
  // A picture may have cost minutes or money.
  useReloadWarning(useStore(paintings, (count) => count > 0));
  return (
    <GlobalStateProvider>
      <SafeAreaProvider>
        <VeyraNavContainer>{isLater ? <UpgradeNotices /> : null}</VeyraNavContainer>
      </SafeAreaProvider>
    </GlobalStateProvider>
  );
}

async function deleteOldPickedFiles(): Promise<void> {
  const { UserService } = await import('../services/settings/UserService.ts');
  await UserService.deleteOldPickedFiles();
}

const tellFailure = (error: Error) => tell('Error', 'There was an error initializing Veyra: {{error}}', { error });
