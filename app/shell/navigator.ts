import { CommonActions, createNavigationContainerRef, DrawerActions, StackActions } from '@react-navigation/native';
import { BackHandler } from 'react-native';
import { closeTopModal } from '../../phone/page/react-native/BackHandler.ts';
import { backToChat, sessionOf } from '../components/navigation/openChats.ts';
import type { DrawerRoutes, RouteName, Target } from '../components/navigation/routes.ts';
import { leaveWithoutConfirmation } from '../components/navigation/useExitConfirmation.ts';
import { setSharedText } from './SharedText.tsx';

/** The navigation of the main interface. It is not ready before the first screen is open. */
export const container = createNavigationContainerRef<DrawerRoutes>();

/** Actions that wait until the navigator is ready. */
let waiting: (() => void)[] = [];

export function onNavigatorReady(): void {
  const steps = waiting;
  waiting = [];
  for (const step of steps) step();
}

function whenReady(step: () => void): void {
  if (container.isReady()) step();
  else waiting.push(step);
}

/** If there is no previous screen, the back button opens the home screen. Only from there it leaves the app. */
export function goHomeOnBack(): () => void {
  const listener = BackHandler.addEventListener('hardwareBackPress', () => {
    const shown = container.getCurrentRoute()?.name as RouteName | undefined;
    if (!shown || container.canGoBack() || shown === 'WelcomeScreen' || shown === 'SplashScreen') return false;
    container.dispatch(StackActions.replace('WelcomeScreen', {}));
    return true;
  });
  return () => listener.remove();
}

/** Opens a screen on top of the others. With `replacing`, it replaces the top screen if that is the same one. */
export function navigate(
  { screen, params }: Target,
  { replacing }: { replacing: boolean } = { replacing: false },
): void {
  if (screen === 'WelcomeScreen' && params.qaContext) {
    setSharedText(params.qaContext);
    return;
  }
  whenReady(() => {
    container.dispatch(DrawerActions.closeDrawer());
    const shown = container.getCurrentRoute();
    const isSame = (shown?.name as RouteName) === screen;
    // An open chat shows new messages itself.
    const back = backToChat(container.getRootState(), sessionOf(params));
    if (back && sessionOf(shown?.params) === sessionOf(params)) return;
    // Otherwise a menu or dialog of the previous screen would cover the new one.
    closeTopModal();
    const step =
      isSame && replacing
        ? StackActions.replace
        : // Otherwise the new chat would replace the open one.
          isSame && screen === 'ChatScreen'
          ? StackActions.push
          : CommonActions.navigate;
    leaveWithoutConfirmation(() => container.dispatch(back ?? step(screen, params)));
  });
}
