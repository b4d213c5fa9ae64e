import type { StackNavigationProp } from '@react-navigation/stack';
import type { ScreenRequest } from '../../services/chat/turns/ScreenRequest.ts';
import { LinkService } from '../../services/links/LinkService.ts';
import type { Routes } from './routes.ts';

type Navigation = Pick<StackNavigationProp<Routes>, 'navigate' | 'replace'>;

/** Opens the screen that a chat has requested. */
export function openRequestedScreen(request: ScreenRequest, navigation: Navigation): void | Promise<void> {
  if (request.kind === 'open link') return LinkService.openLink(request.link, navigation);
  if (request.kind === 'open') {
    if (request.screen === 'BrowseAppsScreen') navigation.navigate(request.screen, request.params);
    else navigation.navigate(request.screen);
    return;
  }
  if (request.screen === 'ChatScreen') navigation.replace(request.screen, request.params);
  else navigation.replace(request.screen);
}
