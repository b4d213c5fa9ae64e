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

/** What a character is made of, as far as the user can change it. */
export interface CharacterValues {
  name: string;
  description: string;
  personality: string;
  scenario: string;
  /** An empty one lets the user speak first. */
  greetings: readonly string[];
  /** Separated by commas. */
  tags: string;
  creator: string;
  source: string;
  /** What a card from elsewhere says beside all this. */
  unused: CharacterCardData['unused'];
  image: ImageReference;
  backgroundImage: ImageReference;
  chatBackgroundImage: ImageReference;
  /** "live2d-" and a model's name, or the file of an animation in the characters' folder. */
  chatAnimatedBackgroundImage: string | null;
  /** By mood, and by other names that came in an archive. */
  expressions: Readonly<Record<string, ImageReference>>;
  referenceDocIds: readonly number[];
  agentIds: readonly string[];
  /** As `getVoiceId` gives it; null for the phone's own voice. */
  voiceId: string | null;
  /** The image model that paints for the character; null for none. */
  sdModelId: string | null;
  alwaysIncludeCharDescInImgPrompt: boolean;
  /** Separated by commas. A message with one of them gets a picture. */
  imgGenFallbackPhrase: string;
  imgPromptPrefix: string;
}

export type EditorTab = 'Core Info' | 'Appearance' | 'Advanced';

export const EDITOR_TABS: readonly EditorTab[] = ['Core Info', 'Appearance', 'Advanced'];

export interface CharacterEditorState extends CharacterValues {
  /** Lets the user change the character on the hub. Never stored. */
  editPassword: string;
  availableReferenceDocs: readonly ReferenceDocument[];
  availableAgents: readonly AgentData[];
  enabledApps: readonly MiniAppName[];
  live2DModels: readonly Live2DModel[];
  imageModels: readonly SDModel[];
  /** Whom `voiceId` names. */
  voice: TTSVoice | undefined;

  /** A model of this device reads what is written here. */
  isReadHere: boolean;

  nameError: string | null;
  descriptionError: string | null;
  shareError: string | null;

  isSaving: boolean;
  isExporting: boolean;
  /** Of the four of an upload to the hub. */
  uploadStep: number;
  batchImportProgress: string | null;

  activeTab: EditorTab;
  /** Grows with each wish to see the tab from its top. */
  timesToTop: number;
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

  isReadHere: false,

  nameError: null,
  descriptionError: null,
  shareError: null,

  isSaving: false,
  isExporting: false,
  uploadStep: 0,
  batchImportProgress: null,

  activeTab: 'Core Info',
  timesToTop: 0,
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
