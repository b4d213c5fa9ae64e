import type { Character } from '../../models/characters/Character.ts';
import { isOneHidden, type Library } from '../characters/getAllCharacters.ts';
import { Database } from '../database/Database.ts';
import type { RoleplayScene, RoleplaySceneCharacter } from '../database/RoleplaySceneTable.ts';
import { createSimpleCharacter } from './createSimpleCharacter.ts';

/** Splits a stored list of ids. */
export const splitIds = (ids: string | null): string[] => (ids ? ids.split(',') : []);

/** The speakers of a scene: its own characters, or characters of the library in the order of the library. */
export async function readParticipants(scene: RoleplayScene, library: readonly Character[]): Promise<Character[]> {
  if (!scene.basicMode) {
    const ids = splitIds(scene.participants);
    return library.filter(({ id }) => ids.includes(id));
  }
  const database = await Database.getInstance();
  return (await database.findRoleplaySceneCharactersBySceneId(scene.id)).map(toParticipant);
}

/** Adult content is off, and an adult character takes part. */
export const hasHiddenParticipant = ({ basicMode, participants }: RoleplayScene, library: Library): boolean =>
  !basicMode && isOneHidden(splitIds(participants), library);

/** Converts a scene's own character for its chats. */
const toParticipant = ({ id, name, description }: RoleplaySceneCharacter): Character =>
  createSimpleCharacter({ id: `roleplay${id}`, type: 'roleplay', name, description: `${name}: ${description ?? ''}` });

/** Pictures in the order of the scene. Its own characters don't have pictures. */
export function getParticipantImgs(
  { basicMode, participants }: RoleplayScene,
  library: readonly Character[],
): string[] {
  if (basicMode) return [];
  return splitIds(participants).flatMap((id) => library.find((character) => character.id === id)?.imageName || []);
}
