import type { NavigatorScreenParams } from '@react-navigation/native';
import type { StackScreenProps } from '@react-navigation/stack';
import type { MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import type { ChatScreenParams } from '../../services/chat/ChatScreenParams.ts';
import type { Campaign } from '../../services/chat/campaign/Campaign.ts';
import type { RoleplayScene } from '../../services/database/RoleplaySceneTable.ts';
import type { GroupChatScreenParams } from '../../services/roleplay/openSceneChat.ts';

/** Screens with parameters. */
type RoutesWithParameters = {
  WelcomeScreen: { qaContext?: string };
  ChatScreen: ChatScreenParams;
  BrowseAppsScreen: { showApp?: MiniAppName } | undefined;
  LongTermMemoryScreen: { characterId?: string } | undefined;
  ModelBenchmarkAppDetailsScreen: { modelName: string };
  /** 0 creates a new character. */
  CreateCharacterScreen: { characterId: number } | undefined;
  /** The scene with the addresses of its pictures; null for a new one. */
  CreateRoleplayScreen: { inputScene: RoleplayScene | null } | undefined;
  DnDChatScreen: { campaign: Campaign };
  GroupChatScreen: GroupChatScreenParams;
};

/** Screens without parameters: all other mini-apps, and these. */
type PlainRoute =
  | Exclude<MiniAppName, keyof RoutesWithParameters>
  | 'AdvancedSettingsScreen'
  | 'AppsScreen'
  | 'CharacterSelectionScreen'
  | 'ContextExtendAppScreen'
  | 'DnDScreen'
  | 'ProfileScreen'
  | 'SettingsScreen'
  | 'SplashScreen'
  | 'TTSSettingsScreen'
  | 'VuruveZizoriviAppScreen';

/** All screens with their parameters. */
export type Routes = RoutesWithParameters & { [Name in PlainRoute]: undefined };

export type RouteName = keyof Routes;

/** Props of a screen. */
export type ScreenProps<Name extends RouteName> = StackScreenProps<Routes, Name>;

/** A screen with its parameters, such as the first screen or the target of a notification. */
export type Target = { [Name in RouteName]: { screen: Name; params: Routes[Name] } }[RouteName];

/** The drawer contains one screen: the stack with all routes. */
export type DrawerRoutes = { Main: NavigatorScreenParams<Routes> | undefined };

declare global {
  namespace ReactNavigation {
    interface RootParamList extends Routes {}
  }
}
