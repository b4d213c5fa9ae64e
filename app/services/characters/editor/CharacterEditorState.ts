import type { MiniAppName } from '../../../models/apps/MiniAppDefinition.ts';
import type { CharacterCardData } from '../../../models/characters/Character.ts';
import type { SDModel } from '../../../models/SDModels.ts';
import { SENTIMENT_LABELS } from '../../../models/sentiments.ts';
import type { TTSVoice } from '../../../models/TTSVoices.ts';
import type { AgentData } from '../../agents/AgentData.ts';
import type { Live2DModel } from '../../avatars/Live2DModel.ts';
import type { ReferenceDocument } from '../../database/DBReferenceService.ts';
import { DEFAULT_IMAGE_GEN_FALLBACK_PHRASE } from '../../imagegen/ImageGenService.ts';
import type { ImageReference } from '../../utils/pickedImages.ts';

/** The values of a character that the user can edit. */
export interface CharacterValues {
  name: string;
  description: string;
  personality: string;
  scenario: string;
  /** With an empty greeting the user writes first. */
  greetings: readonly string[];
  /** Separated by commas. */
  tags: string;
  creator: string;
  source: string;
  /** Other fields of an imported card. */
  unused: CharacterCardData['unused'];
  image: ImageReference;
  backgroundImage: ImageReference;
  chatBackgroundImage: ImageReference;
  /** "live2d-" and the name of a model, or an animation file in the characters' folder. */
  chatAnimatedBackgroundImage: string | null;
  /** By emotion. An imported archive may add other names. */
  expressions: Readonly<Record<string, ImageReference>>;
  referenceDocIds: readonly number[];
  agentIds: readonly string[];
  /** From `getVoiceId`; null for the device's default voice. */
  voiceId: string | null;
  /** The character's image model; null for none. */
  sdModelId: string | null;
  alwaysIncludeCharDescInImgPrompt: boolean;
  /** Phrases that request a picture, separated by commas. */
  imgGenFallbackPhrase: string;
  imgPromptPrefix: string;
}

export type EditorTab = 'Core Info' | 'Appearance' | 'Advanced';

export const EDITOR_TABS: readonly EditorTab[] = ['Core Info', 'Appearance', 'Advanced'];

export interface CharacterEditorState extends CharacterValues {
  /** Password to change the character on the hub. Never stored. */
  editPassword: string;
  availableReferenceDocs: readonly ReferenceDocument[];
  availableAgents: readonly AgentData[];
  enabledApps: readonly MiniAppName[];
  live2DModels: readonly Live2DModel[];
  imageModels: readonly SDModel[];
  /** The voice with the id `voiceId`. */
  voice: TTSVoice | undefined;

  /** The character uses a model on this device. */
  usesLocalModel: boolean;

  nameError: string | null;
  descriptionError: string | null;
  shareError: string | null;

  isLoaded: boolean;
  isSaving: boolean;
  isExporting: boolean;
  /** Step 1 to 4 of an upload to the hub. */
  uploadStep: number;
  batchImportProgress: string | null;

  activeTab: EditorTab;
  /** Increased to scroll the tab to its top. */
  scrollToTopCount: number;
  showVoiceDialog: boolean;
  showAnimatedBackgroundTypeDialog: boolean;
  showLive2DDialog: boolean;
  showReferenceDocsDialog: boolean;
  showAgentsDialog: boolean;
  showExpressionsDialog: boolean;
  showShareDialog: boolean;
  showUploadProgress: boolean;
  showImageModelSheet: boolean;
}

export const NEW_CHARACTER: CharacterEditorState = {
  name: '',
  description: '',
  personality: '',
  scenario: '',
  greetings: [],
  tags: '',
  creator: '',
  source: '',
  unused: undefined,
  image: null,
  backgroundImage: null,
  chatBackgroundImage: null,
  chatAnimatedBackgroundImage: null,
  expressions: Object.fromEntries(SENTIMENT_LABELS.map((label) => [label, null])),
  referenceDocIds: [],
  agentIds: [],
  voiceId: null,
  sdModelId: null,
  alwaysIncludeCharDescInImgPrompt: false,
  imgGenFallbackPhrase: DEFAULT_IMAGE_GEN_FALLBACK_PHRASE,
  imgPromptPrefix: '',

  editPassword: '',
  availableReferenceDocs: [],
  availableAgents: [],
  enabledApps: [],
  live2DModels: [],
  imageModels: [],
  voice: undefined,

  usesLocalModel: false,

  nameError: null,
  descriptionError: null,
  shareError: null,

  isLoaded: false,
  isSaving: false,
  isExporting: false,
  uploadStep: 0,
  batchImportProgress: null,

  activeTab: 'Core Info',
  scrollToTopCount: 0,
  showVoiceDialog: false,
  showAnimatedBackgroundTypeDialog: false,
  showLive2DDialog: false,
  showReferenceDocsDialog: false,
  showAgentsDialog: false,
  showExpressionsDialog: false,
  showShareDialog: false,
  showUploadProgress: false,
  showImageModelSheet: false,
};
