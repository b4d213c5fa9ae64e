import { useEffect, useState } from 'react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { phone } from '../../phone/ports/phone.ts';
import { GlobalStateProvider } from '../components/GlobalState.tsx';
import { lazyScreen } from '../components/navigation/lazyScreen.tsx';
import { TranslationProvider } from '../components/text/Translation.tsx';
import { registerBackgroundFetch } from '../services/tasks/backgroundFetch.ts';
import { VeyraNavContainer } from './VeyraNavContainer.tsx';

/** What can wait until the first screen stands. */
const LATER_MS = 1000;

const UpgradeNotices = lazyScreen(() => import('../screens/settings/UpgradeNotices.tsx'));

/** The main interface. */
export function App() {
  const [isLater, setLater] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => {
      setLater(true);
      registerBackgroundFetch().catch(tellFailure);
      discardOldPicks().catch(console.warn);
    }, LATER_MS);
    return () => clearTimeout(timer);
  }, []);
  return (
    <GlobalStateProvider>
      <TranslationProvider>
        <SafeAreaProvider>
          <VeyraNavContainer>{isLater ? <UpgradeNotices /> : null}</VeyraNavContainer>
        </SafeAreaProvider>
      </TranslationProvider>
    </GlobalStateProvider>
  );
}

async function discardOldPicks(): Promise<void> {
  const { UserService } = await import('../services/settings/UserService.ts');
  await UserService.discardOldPicks();
}

const tellFailure = (error: Error) =>
  phone.alerts.show('Error', `There was an error initializing Veyra: ${error.message}`);
