import type { NavigatorScreenParams } from '@react-navigation/native';
import type { StackScreenProps } from '@react-navigation/stack';
import type { MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import type { ChatScreenParams } from '../../services/chat/ChatScreenParams.ts';
import type { Campaign } from '../../services/chat/campaign/Campaign.ts';
import type { RoleplayScene } from '../../services/database/RoleplaySceneTable.ts';
import type { GroupChatScreenParams } from '../../services/roleplay/openSceneChat.ts';

/** Every screen of the app, and what it is opened with. */
export type Routes = {
  WelcomeScreen: { qaContext?: string };
  ChatScreen: ChatScreenParams;
  SettingsScreen: undefined;
  WallpaperAppScreen: undefined;

  SplashScreen: undefined;
  InferenceSettingsScreen: undefined;
  AdvancedSettingsScreen: undefined;
  ContextExtendAppScreen: undefined;
  ExecutorchAppScreen: undefined;
  VeyraCloudScreen: undefined;
  MiroStatScreen: undefined;
  QNNInferenceAppScreen: undefined;

  BackgroundInferenceAppScreen: undefined;
  DreamAppScreen: undefined;
  LongTermMemoryScreen: { characterId?: string } | undefined;
  TaskManagerAppScreen: undefined;
  ReferencesAppScreen: undefined;
  AgentsAppScreen: undefined;
  MCPSupportAppScreen: undefined;

  CharacterSelectionScreen: undefined;
  ProfileScreen: undefined;
  CharacterExpressionsAppScreen: undefined;
  /** 0 makes a new character. */
  CreateCharacterScreen: { characterId: number } | undefined;
  CreateCharacterAIScreen: undefined;
  Live2dAppScreen: undefined;
  PersonalityHubScreen: undefined;

  TTSSettingsScreen: undefined;
  ElevenLabsTextToSpeechScreen: undefined;
  KokoroTextToSpeechScreen: undefined;
  PiperHighTextToSpeechScreen: undefined;
  PiperMediumEnGbTextToSpeechScreen: undefined;
  PiperMediumEnUsTextToSpeechScreen: undefined;
  VITSTextToSpeechScreen: undefined;
  TranscriptionAppScreen: undefined;
  TranslatorAppScreen: undefined;
  VoiceChatAppScreen: undefined;

  /** With the addresses of its pictures; null for a new one. */
  CreateRoleplayScreen: { inputScene: RoleplayScene | null } | undefined;
  DnDChatScreen: { campaign: Campaign };
  DnDScreen: undefined;
  GroupChatScreen: GroupChatScreenParams;
  RoleplayScreen: undefined;

  ImageUpscalerAppScreen: undefined;
  MobileVLMAppScreen: undefined;
  StableDiffusionAppScreen: undefined;

  AppsScreen: undefined;
  BrowseAppsScreen: { showApp?: MiniAppName } | undefined;
  ViduvuzUredaAppScreen: undefined;
  DownloadManagerAppScreen: undefined;
  HoroscopesScreen: undefined;
  ModelBenchmarkAppScreen: undefined;
  ModelBenchmarkAppDetailsScreen: { modelName: string };
  VuruveZizoriviAppScreen: undefined;
  PythonAppScreen: undefined;
  QuickActionsAppScreen: undefined;
};

export type RouteName = keyof Routes;

/** What the screen of a route gets. */
export type ScreenProps<Name extends RouteName> = StackScreenProps<Routes, Name>;

/** A screen with its parameters: the first one, or where a notice leads. */
export type Target = { [Name in RouteName]: { screen: Name; params: Routes[Name] } }[RouteName];

/** The drawer holds one screen: the stack of all routes. */
export type DrawerRoutes = { Main: NavigatorScreenParams<Routes> | undefined };

declare global {
  namespace ReactNavigation {
    interface RootParamList extends Routes {}
  }
}
