import { CommonActions, createNavigationContainerRef, DrawerActions, StackActions } from '@react-navigation/native';
import { BackHandler } from 'react-native';
import { closeTopModal } from '../../phone/page/react-native/BackHandler.ts';
import type { DrawerRoutes, RouteName, Routes, Target } from '../components/navigation/routes.ts';

/** The navigation of the main interface; not ready while the splash or the lock shows. */
export const container = createNavigationContainerRef<DrawerRoutes>();

/** Asked for while the navigator was being built. */
let waiting: (() => void)[] = [];

export function navigatorIsReady(): void {
  const steps = waiting;
  waiting = [];
  for (const step of steps) step();
}

function whenReady(step: () => void): void {
  if (container.isReady()) step();
  else waiting.push(step);
}

/** The back button of a screen with nothing behind it leads home, and only there out of the app. */
export function leadHomeOnBack(): () => void {
  const listener = BackHandler.addEventListener('hardwareBackPress', () => {
    const shown = container.getCurrentRoute()?.name as RouteName | undefined;
    if (!shown || container.canGoBack() || shown === 'WelcomeScreen' || shown === 'SplashScreen') return false;
    container.dispatch(StackActions.replace('WelcomeScreen', {}));
    return true;
  });
  return () => listener.remove();
}

/** Over the screens that are open. `replacing`: in place of the top one, when it is the same screen. */
export function navigate(
  { screen, params }: Target,
  { replacing }: { replacing: boolean } = { replacing: false },
): void {
  whenReady(() => {
    container.dispatch(DrawerActions.closeDrawer());
    const shown = container.getCurrentRoute();
    const isSame = (shown?.name as RouteName) === screen;
    // An open chat takes in by itself what was stored for it.
    if (replacing && isSame && screen === 'ChatScreen' && sessionOf(shown?.params) === sessionOf(params)) return;
    // A menu or dialog of the screen below would stand above the new one.
    closeTopModal();
    container.dispatch(
      replacing && isSame ? StackActions.replace(screen, params) : CommonActions.navigate(screen, params),
    );
  });
}

const sessionOf = (params: object | undefined) => (params as Partial<Routes['ChatScreen']> | undefined)?.sessionId;
