import { DrawerActions, type NavigationProp } from '@react-navigation/native';
import type { Routes } from './routes.ts';

interface DrawerScreen {
  isFocused(): boolean;
}

/** Screens on which the drawer can't be opened by a swipe. */
const swipeBlockers = new Set<DrawerScreen>();

/** Shows the chat history, which is in the drawer. */
export const openHistory = (navigation: Pick<NavigationProp<Routes>, 'getParent'>): void =>
  navigation.getParent()?.dispatch(DrawerActions.openDrawer());

/** Disables the swipe for the drawer while this screen is visible, until the returned function is called. */
export function disableDrawerOnEntry(navigation: DrawerScreen): () => void {
  const blocker = { isFocused: () => navigation.isFocused() };
  swipeBlockers.add(blocker);
  return () => void swipeBlockers.delete(blocker);
}

export const canSwipeDrawer = (): boolean => ![...swipeBlockers].some((screen) => screen.isFocused());
