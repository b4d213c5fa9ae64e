import type { Character } from '../../models/characters/Character.ts';
import { castProblem } from '../characters/safeguard/minors.ts';
import type { RoleplayScene } from '../database/RoleplaySceneTable.ts';
import { readParticipants } from './participants.ts';
import { DEFAULT_BACKGROUND, pictureAddress } from './scenePictures.ts';

/** What opens the chat of a scene. */
export interface GroupChatScreenParams {
  roleplayId: number;
  sessionId: string;
  participants: Character[];
  sceneName: string;
  sceneDesc: string;
  /** "user" puts the user's persona into the scene. */
  interactivity: string | null;
  background: string;
}

/** A new chat of a stored scene, or the one with this id. Fails for a cast that can't be together. */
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
