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
  /** Addresses, or names of the app's own pictures. */
  image: string;
  chatBackgroundImage: string;
  lorebooks: readonly ReferenceDocument[];

  nameError: string | null;
  descriptionError: string | null;
  charactersError: string | null;

  /** Who can be cast. */
  library: readonly Character[];
  /** Documents can be attached. */
  hasReferences: boolean;
  imageModel: SDModel | undefined;
  /** Null until it is read: nothing can be written before. */
  engine: InferenceSettings | null;

  isSaving: boolean;
  /** A picture or the description is in the making. */
  isBusy: boolean;
  /** How far the picture is. */
  imageStatus: string;
}

/** What can be shown before anything is read. */
export const beginOf = (scene: RoleplayScene | null): SceneEditorState => ({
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

  isSaving: false,
  isBusy: false,
  imageStatus: '',
});
