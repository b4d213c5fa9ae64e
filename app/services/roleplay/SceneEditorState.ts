import type { Character } from '../../models/characters/Character.ts';
import type { SDModel } from '../../models/SDModels.ts';
import type { InferenceSettings } from '../../models/User.ts';
import type { ReferenceDocument } from '../database/DBReferenceService.ts';
import type { RoleplayScene } from '../database/RoleplaySceneTable.ts';
import { DEFAULT_BACKGROUND } from './scenePictures.ts';
import type { SceneCast } from './sceneSummary.ts';

export interface SceneEditorState extends SceneCast {
  name: string;
  description: string;
  /** Addresses, or names of built-in pictures. */
  image: string;
  chatBackgroundImage: string;
  lorebooks: readonly ReferenceDocument[];

  nameError: string | null;
  descriptionError: string | null;
  charactersError: string | null;

  /** The characters to choose from. */
  library: readonly Character[];
  /** The mini-app for documents is installed. */
  hasReferences: boolean;
  imageModel: SDModel | undefined;
  /** Null until it is loaded. Until then nothing can be generated. */
  engine: InferenceSettings | null;

  isLoaded: boolean;
  isSaving: boolean;
  /** A picture or the description is being generated. */
  isBusy: boolean;
  /** Progress of the picture. */
  imageStatus: string;
}

/** The state before anything is loaded. */
export const initialState = (scene: RoleplayScene | null): SceneEditorState => ({
  name: scene?.name ?? '',
  description: scene?.description ?? '',
  image: scene ? (scene.image ?? 'default_roleplay_img.jpg') : 'edit_character_profile_image.jpg',
  chatBackgroundImage: scene?.chatBackgroundImage ?? DEFAULT_BACKGROUND,
  basicMode: scene?.basicMode === 1,
  basicCharacters: [],
  participants: [],
  lorebooks: [],

  nameError: null,
  descriptionError: null,
  charactersError: null,

  library: [],
  hasReferences: false,
  imageModel: undefined,
  engine: null,

  isLoaded: false,
  isSaving: false,
  isBusy: false,
  imageStatus: '',
});
