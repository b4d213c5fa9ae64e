import { StackActions, type StackNavigationState } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import type { ScreenRequest } from '../../services/chat/turns/ScreenRequest.ts';
import { LinkService } from '../../services/links/LinkService.ts';
import type { Routes } from './routes.ts';

type Navigation = Pick<StackNavigationProp<Routes>, 'navigate' | 'replace' | 'dispatch'>;

/** Closes a screen, also below others. The first one becomes the home screen. */
const closing = (source: string) => (state: StackNavigationState<Routes>) => {
  const isFirst = state.routes[0]?.key === source;
  const action = isFirst ? StackActions.replace('WelcomeScreen', {}) : StackActions.pop();
  // Without the target it would be the screen on top.
  return { ...action, source, target: state.key };
};

/** Opens the screen that a chat has requested. `key` is the route of the chat. */
export function openRequestedScreen(request: ScreenRequest, navigation: Navigation, key: string): void | Promise<void> {
  if (request.kind === 'close') return navigation.dispatch(closing(key));
  if (request.kind === 'open link') return LinkService.openLink(request.link, navigation);
  if (request.kind === 'open') {
    if (request.screen === 'BrowseAppsScreen') navigation.navigate(request.screen, request.params);
    else navigation.navigate(request.screen);
    return;
  }
  if (request.screen === 'ChatScreen') navigation.replace(request.screen, request.params);
  else navigation.replace(request.screen);
}
