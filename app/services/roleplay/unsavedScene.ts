import type { SceneCharacterInput } from '../database/RoleplaySceneTable.ts';
import type { SceneEditorState } from './SceneEditorState.ts';

/** What is written of a scene, without its pictures: those go when nobody saves them. */
export interface UnsavedScene {
  name: string;
  description: string;
  basicMode: boolean;
  basicCharacters: readonly SceneCharacterInput[];
  /** Of the library. */
  participantIds: string[];
  documentIds: number[];
}

/** Where that waits until the scene is saved. 0 stands for a new one. */
export const unsavedSceneKey = (sceneId: number): string => `unsaved_scene_${sceneId}`;

export const writtenOf = (scene: SceneEditorState): UnsavedScene => ({
  name: scene.name,
  description: scene.description,
  basicMode: scene.basicMode,
  basicCharacters: scene.basicCharacters,
  participantIds: scene.participants.map(({ id }) => id),
  documentIds: scene.lorebooks.map(({ id }) => id),
});
