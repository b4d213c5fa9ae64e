import type { Character } from '../../models/characters/Character.ts';
import { Database } from '../database/Database.ts';
import type { RoleplayScene, RoleplaySceneCharacter } from '../database/RoleplaySceneTable.ts';
import { plainCharacter } from './plainCharacter.ts';

/** Of a list that is stored as one text. */
export const splitIds = (ids: string | null): string[] => (ids ? ids.split(',') : []);

/** Who speaks in the scene: its own characters, or those of the library in its order. */
export async function readParticipants(scene: RoleplayScene, library: readonly Character[]): Promise<Character[]> {
  if (!scene.basicMode) {
    const ids = splitIds(scene.participants);
    return library.filter(({ id }) => ids.includes(id));
  }
  const database = await Database.getInstance();
  return (await database.findRoleplaySceneCharactersBySceneId(scene.id)).map(toParticipant);
}

/** Whom a scene's own character is in its chats. */
const toParticipant = ({ id, name, description }: RoleplaySceneCharacter): Character =>
  plainCharacter({ id: `roleplay${id}`, type: 'roleplay', name, description: `${name}: ${description ?? ''}` });

/** In the scene's own order. Its own characters have none. */
export function getParticipantImgs(
  { basicMode, participants }: RoleplayScene,
  library: readonly Character[],
): string[] {
  if (basicMode) return [];
  return splitIds(participants).flatMap((id) => library.find((character) => character.id === id)?.imageName || []);
}
