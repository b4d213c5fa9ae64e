import type { SceneCharacterInput } from '../database/RoleplaySceneTable.ts';
import type { SceneEditorState } from './SceneEditorState.ts';

/** The unsaved values of a scene. Without pictures, because unsaved ones are deleted. */
export interface UnsavedScene {
  name: string;
  description: string;
  basicMode: boolean;
  basicCharacters: readonly SceneCharacterInput[];
  /** Ids of characters in the library. */
  participantIds: string[];
  documentIds: number[];
}

/** Key for the unsaved values. 0 means a new scene. */
export const unsavedSceneKey = (sceneId: number): string => `unsaved_scene_${sceneId}`;

export const draftOf = (scene: SceneEditorState): UnsavedScene => ({
  name: scene.name,
  description: scene.description,
  basicMode: scene.basicMode,
  basicCharacters: scene.basicCharacters,
  participantIds: scene.participants.map(({ id }) => id),
  documentIds: scene.lorebooks.map(({ id }) => id),
});
