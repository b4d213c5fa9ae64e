import type { DrawerContentComponentProps } from '@react-navigation/drawer';
import { CommonActions, StackActions } from '@react-navigation/native';
import { backToChat } from '../../components/navigation/openChats.ts';
import type { RouteName, Routes } from '../../components/navigation/routes.ts';
import { leaveWithoutConfirmation } from '../../components/navigation/useExitConfirmation.ts';

type Navigation = DrawerContentComponentProps['navigation'];

/** The navigation of the screens beside the drawer; undefined before they are shown. */
function shown(navigation: Navigation) {
  const stack = navigation.getState().routes[0]?.state;
  const routes = stack?.routes ?? [];
  const index = stack?.index ?? routes.length - 1;
  return { key: stack?.key, index, route: routes[index] };
}

/** Shows the screen that the user has chosen, and closes the drawer. */
function go(navigation: Navigation, step: () => void): void {
  leaveWithoutConfirmation(step);
  navigation.closeDrawer();
}

/** Opens a screen on top, but replaces the same screen, and a `left` one that isn't the first. */
export function openScreen<Name extends RouteName>(
  navigation: Navigation,
  screen: Name,
  params?: Routes[Name],
  left?: RouteName,
): void {
  const { key, index, route } = shown(navigation);
  const replaces = key && (route?.name === screen || (route?.name === left && index > 0));
  go(navigation, () => {
    if (replaces) navigation.dispatch({ ...StackActions.replace(screen, params), target: key });
    else navigation.navigate('Main', { screen, params });
  });
}

/** False when the chat isn't open. */
export function showOpenChat(navigation: Navigation, sessionId: string): boolean {
  const back = backToChat(navigation.getState(), sessionId);
  if (!back) return false;
  go(navigation, () => navigation.dispatch(back));
  return true;
}

/** A new chat that is opened from another one replaces all screens. */
export function openNewChat(navigation: Navigation, params: Routes['ChatScreen']): void {
  const { key, index, route } = shown(navigation);
  if (!key || route?.name !== 'ChatScreen' || index === 0) {
    openScreen(navigation, 'ChatScreen', params);
    return;
  }
  const routes = [{ name: 'ChatScreen', params }];
  go(navigation, () => navigation.dispatch({ ...CommonActions.reset({ index: 0, routes }), target: key }));
}
