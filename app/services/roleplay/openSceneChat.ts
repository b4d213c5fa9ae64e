import type { Character } from '../../models/characters/Character.ts';
import { castProblem } from '../characters/safeguard/minors.ts';
import type { RoleplayScene } from '../database/RoleplaySceneTable.ts';
import { readParticipants } from './participants.ts';
import { DEFAULT_BACKGROUND, pictureAddress } from './scenePictures.ts';

/** Parameters for the chat of a scene. */
export interface GroupChatScreenParams {
  roleplayId: number;
  sessionId: string;
  participants: Character[];
  sceneName: string;
  sceneDesc: string;
  /** "user" adds the user's persona to the scene. */
  interactivity: string | null;
  background: string;
}

/**
 * Parameters for a new or existing chat of a stored scene. Throws an error for characters that are not allowed
 * together.
 */
export async function openSceneChat(
  scene: RoleplayScene,
  library: readonly Character[],
  sessionId: string = crypto.randomUUID(),
): Promise<GroupChatScreenParams> {
  const participants = await readParticipants(scene, library);
  const problem = castProblem(participants);
  if (problem) throw new Error(problem);
  return {
    roleplayId: scene.id,
    sessionId,
    participants,
    sceneName: scene.name,
    sceneDesc: scene.description,
    interactivity: scene.interactivity,
    background: pictureAddress(scene.chatBackgroundImage) ?? DEFAULT_BACKGROUND,
  };
}
