import { SENTIMENT_LABELS } from '../../../models/sentiments.ts';
import type { Live2DModel } from '../../avatars/Live2DModel.ts';
import type { ReferenceDocument } from '../../database/DBReferenceService.ts';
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
  image: ImageReference;
  backgroundImage: ImageReference;
  chatBackgroundImage: ImageReference;
  /** "live2d-" and a model's name, or the file of an animation in the characters' folder. */
  chatAnimatedBackgroundImage: string | null;
  /** By mood, and by other names that came in an archive. */
  expressions: Readonly<Record<string, ImageReference>>;
  referenceDocIds: readonly number[];
}

export type EditorTab = 'Core Info' | 'Appearance' | 'Advanced';

export const EDITOR_TABS: readonly EditorTab[] = ['Core Info', 'Appearance', 'Advanced'];

export interface CharacterEditorState extends CharacterValues {
  /** Lets the user change the character on the hub. Never stored. */
  editPassword: string;
  availableReferenceDocs: readonly ReferenceDocument[];
  live2DModels: readonly Live2DModel[];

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
  showAnimatedBackgroundTypeDialog: boolean;
  showLive2DDialog: boolean;
  showReferenceDocsDialog: boolean;
  showExpressionsDialog: boolean;
  showShareDialog: boolean;
  showUploadProgress: boolean;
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
  image: null,
  backgroundImage: null,
  chatBackgroundImage: null,
  chatAnimatedBackgroundImage: null,
  expressions: Object.fromEntries(SENTIMENT_LABELS.map((label) => [label, null])),
  referenceDocIds: [],

  editPassword: '',
  availableReferenceDocs: [],
  live2DModels: [],

  nameError: null,
  descriptionError: null,
  shareError: null,

  isSaving: false,
  isExporting: false,
  uploadStep: 0,
  batchImportProgress: null,

  activeTab: 'Core Info',
  timesToTop: 0,
  showAnimatedBackgroundTypeDialog: false,
  showLive2DDialog: false,
  showReferenceDocsDialog: false,
  showExpressionsDialog: false,
  showShareDialog: false,
  showUploadProgress: false,
};
