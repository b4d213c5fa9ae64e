import { CommonActions, createNavigationContainerRef, DrawerActions, StackActions } from '@react-navigation/native';
import { BackHandler } from 'react-native';
import { closeTopModal } from '../../phone/page/react-native/BackHandler.ts';
import { backToChat, sessionOf } from '../components/navigation/openChats.ts';
import type { DrawerRoutes, RouteName, Target } from '../components/navigation/routes.ts';
import { withoutExitQuestion } from '../components/navigation/useExitQuestion.ts';
import { takeText } from './SharedText.tsx';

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
  if (screen === 'WelcomeScreen' && params.qaContext) {
    takeText(params.qaContext);
    return;
  }
  whenReady(() => {
    container.dispatch(DrawerActions.closeDrawer());
    const shown = container.getCurrentRoute();
    const isSame = (shown?.name as RouteName) === screen;
    // An open chat takes in by itself what was stored for it.
    const back = backToChat(container.getRootState(), sessionOf(params));
    if (back && sessionOf(shown?.params) === sessionOf(params)) return;
    // A menu or dialog of the screen below would stand above the new one.
    closeTopModal();
    const step =
      isSame && replacing
        ? StackActions.replace
        : // An open chat would otherwise give its place to the next one.
          isSame && screen === 'ChatScreen'
          ? StackActions.push
          : CommonActions.navigate;
    const go = () => container.dispatch(back ?? step(screen, params));
    // A game is stored nowhere.
    if (shown?.name === 'DnDChatScreen') go();
    else withoutExitQuestion(go);
  });
}
