/** The sections of the mini-app browser. */
export type MiniAppTag = 'engine' | 'entertainment' | 'tools' | 'TTS' | 'experimental';

/** The route of a mini-app's screen, which is also the id of the mini-app. */
export type MiniAppName =
  | 'AgentsAppScreen'
  | 'BackgroundInferenceAppScreen'
  | 'CharacterExpressionsAppScreen'
  | 'CreateCharacterAIScreen'
  | 'CreateCharacterScreen'
  | 'DownloadManagerAppScreen'
  | 'DreamAppScreen'
  | 'ElevenLabsTextToSpeechScreen'
  | 'ExecutorchAppScreen'
  | 'HoroscopesScreen'
  | 'ImageUpscalerAppScreen'
  | 'InferenceSettingsScreen'
  | 'KokoroTextToSpeechScreen'
  | 'Live2dAppScreen'
  | 'LongTermMemoryScreen'
  | 'MCPSupportAppScreen'
  | 'MiroStatScreen'
  | 'MobileVLMAppScreen'
  | 'ModelBenchmarkAppScreen'
  | 'PersonalityHubScreen'
  | 'PiperHighTextToSpeechScreen'
  | 'PiperMediumEnGbTextToSpeechScreen'
  | 'PiperMediumEnUsTextToSpeechScreen'
  | 'PythonAppScreen'
  | 'QNNInferenceAppScreen'
  | 'QuickActionsAppScreen'
  | 'ReferencesAppScreen'
  | 'RoleplayScreen'
  | 'StableDiffusionAppScreen'
  | 'TaskManagerAppScreen'
  | 'TranscriptionAppScreen'
  | 'TranslatorAppScreen'
  | 'VITSTextToSpeechScreen'
  | 'VeyraCloudScreen'
  | 'ViduvuzUredaAppScreen'
  | 'VoiceChatAppScreen'
  | 'WallpaperAppScreen';

export interface MiniAppDefinition {
  name: string;
  icon: string;
  thumbnail: string;
  screen: MiniAppName;
  tagline: string;
  description: string;
  /** Size of its data archive in bytes; 0 if there is none. */
  additional_download_bytes: number;
  /** Its folder in APP_DATA_PATH. */
  app_data_dirname?: string;
  /** The archive's name without ".zip". */
  additional_download_filename?: string;
  tags: MiniAppTag[];
  /** Set if only this platform has it. */
  platform_specific?: 'android';
  /** Screens of mini-apps that must be installed first. */
  dependencies?: MiniAppName[];
  /** Screens of mini-apps that must not be installed at the same time. */
  incompatible_with?: MiniAppName[];
  onInstall?: () => Promise<void>;
  onUninstall?: () => Promise<void>;
  /** Whether the installed data is outdated or incomplete. */
  needsUpdate?: () => Promise<boolean>;
}
