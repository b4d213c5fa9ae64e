import type { MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import type { ChatScreenParams } from '../chat/ChatScreenParams.ts';

/** A screen that the app opens at its start, for a notice, or for a shared text. */
export type Destination =
  | { screen: 'WelcomeScreen'; params: { qaContext?: string } }
  | { screen: 'ChatScreen'; params: ChatScreenParams }
  | { screen: 'BrowseAppsScreen'; params: { showApp: MiniAppName } }
  | {
      screen: 'SplashScreen' | 'CharacterSelectionScreen' | 'HoroscopesScreen' | 'PersonalityHubScreen';
      params?: undefined;
    };
