import type { ResultSet, Statement } from '../../../phone/ports/database.ts';
import { defineTable } from './defineTable.ts';
import { Repository } from './sql.ts';

export interface RoleplayScene {
  id: number;
  name: string;
  description: string;
  /** Pictures are relative to the documents folder. */
  image: string | null;
  backgroundImage: string | null;
  chatBackgroundImage: string | null;
  /** "user" if the user's persona takes part. */
  interactivity: string | null;
  /** Character ids joined with ",". */
  participants: string | null;
  /** Reference document ids joined with ",". */
  attachedLorebookIds: string | null;
  nonInteractive: number;
  /** 1 if the scene has its own short characters. */
  basicMode: number;
}

export type RoleplaySceneInput = Omit<RoleplayScene, 'id' | 'nonInteractive' | 'basicMode'> & { basicMode: boolean };

/** A short character that exists only in its scene. */
export interface RoleplaySceneCharacter {
  id: number;
  roleplaySceneId: number;
  name: string;
  description: string | null;
}

/** An id of 0 makes a new one. */
export type SceneCharacterInput = Omit<RoleplaySceneCharacter, 'roleplaySceneId'>;

export const SCENES = defineTable<RoleplayScene>({
  name: 'RoleplayScene',
  title: 'roleplay scenes',
  columns: {
    id: 'Id INTEGER PRIMARY KEY AUTOINCREMENT',
    name: 'Name TEXT NOT NULL',
    description: 'Description TEXT NOT NULL',
    image: 'Image TEXT',
    backgroundImage: 'BackgroundImage TEXT',
    chatBackgroundImage: 'ChatBackgroundImage TEXT',
    interactivity: 'Interactivity TEXT',
    participants: 'Participants TEXT',
    attachedLorebookIds: 'AttachedLorebookIds TEXT',
    basicMode: 'BasicMode INTEGER DEFAULT 0',
    nonInteractive: 'NonInteractive INTEGER DEFAULT 0',
  },
});

export const SCENE_CHARACTERS = defineTable<RoleplaySceneCharacter>({
  name: 'RoleplaySceneCharacter',
  title: 'roleplay scene characters',
  columns: {
    id: 'Id INTEGER PRIMARY KEY AUTOINCREMENT',
    roleplaySceneId: 'RoleplaySceneId INTEGER NOT NULL',
    name: 'Name TEXT NOT NULL',
    description: 'Description TEXT',
  },
});

export class RoleplaySceneTable extends Repository {
  getAllRoleplayScenes(): Promise<RoleplayScene[]> {
    return this.find(SCENES);
  }

  findRoleplaySceneById(id: number): Promise<RoleplayScene | null> {
    return this.findFirst(SCENES, 'WHERE Id = ?', id);
  }

  /** Stores the scene and its own characters in one transaction. The first result has the new id. */
  insertRoleplayScene(scene: RoleplaySceneInput, characters: SceneCharacterInput[] = []): Promise<ResultSet[]> {
    return this.db.batch([
      SCENES.insert({ ...scene, basicMode: scene.basicMode ? 1 : 0 }),
      ...characters.map((character) => writeCharacter({ insertIdOf: 0 }, character)),
    ]);
  }

  /** Deletes characters that aren't given. The others keep their ids, which earlier chats refer to. */
  updateRoleplayScene(
    { id, ...scene }: RoleplaySceneInput & { id: number },
    characters: SceneCharacterInput[] = [],
  ): Promise<ResultSet[]> {
    return this.db.batch([
      SCENES.update(id, { ...scene, basicMode: scene.basicMode ? 1 : 0 }),
      deleteCharactersOf(id),
      ...characters.map((character) => writeCharacter(id, character)),
    ]);
  }

  getAllRoleplaySceneCharacters(): Promise<RoleplaySceneCharacter[]> {
    return this.find(SCENE_CHARACTERS);
  }

  findRoleplaySceneCharactersBySceneId(sceneId: number): Promise<RoleplaySceneCharacter[]> {
    return this.find(SCENE_CHARACTERS, 'WHERE RoleplaySceneId = ?', sceneId);
  }

  async deleteRoleplaySceneById(id: number): Promise<void> {
    await this.db.batch([deleteCharactersOf(id), { sql: 'DELETE FROM RoleplayScene WHERE Id = ?', values: [id] }]);
  }
}

function writeCharacter(
  sceneId: number | { insertIdOf: number },
  { id, name, description }: SceneCharacterInput,
): Statement {
  return {
    sql: 'INSERT INTO RoleplaySceneCharacter (Id, RoleplaySceneId, Name, Description) VALUES (?, ?, ?, ?)',
    values: [id || null, sceneId, name, description],
  };
}

function deleteCharactersOf(sceneId: number) {
  return { sql: 'DELETE FROM RoleplaySceneCharacter WHERE RoleplaySceneId = ?', values: [sceneId] };
}
