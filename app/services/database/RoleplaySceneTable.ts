import type { ResultSet, Statement } from '../../../phone/ports/database.ts';
import { type Columns, fromRow, insertInto, Repository, toValues, update } from './sql.ts';

export interface RoleplayScene {
  id: number;
  name: string;
  description: string;
  /** Pictures are relative to the documents folder. */
  image: string | null;
  backgroundImage: string | null;
  chatBackgroundImage: string | null;
  /** "user" puts the user's persona into the scene. */
  interactivity: string | null;
  /** Character ids joined with ",". */
  participants: string | null;
  /** Reference document ids joined with ",". */
  attachedLorebookIds: string | null;
  nonInteractive: number;
  /** 1 when the scene's characters are short ones of its own. */
  basicMode: number;
}

export type RoleplaySceneInput = Omit<RoleplayScene, 'id' | 'nonInteractive' | 'basicMode'> & { basicMode: boolean };

/** A short character that only its scene knows. */
export interface RoleplaySceneCharacter {
  id: number;
  roleplaySceneId: number;
  name: string;
  description: string | null;
}

/** An id of 0 makes a new one. */
export type SceneCharacterInput = Omit<RoleplaySceneCharacter, 'roleplaySceneId'>;

const SCENE: Columns<RoleplayScene> = {
  id: 'Id',
  name: 'Name',
  description: 'Description',
  image: 'Image',
  backgroundImage: 'BackgroundImage',
  chatBackgroundImage: 'ChatBackgroundImage',
  interactivity: 'Interactivity',
  participants: 'Participants',
  attachedLorebookIds: 'AttachedLorebookIds',
  nonInteractive: 'NonInteractive',
  basicMode: 'BasicMode',
};

const SCENE_CHARACTER: Columns<RoleplaySceneCharacter> = {
  id: 'Id',
  roleplaySceneId: 'RoleplaySceneId',
  name: 'Name',
  description: 'Description',
};

export class RoleplaySceneTable extends Repository {
  async getAllRoleplayScenes(): Promise<RoleplayScene[]> {
    return (await this.rows('SELECT * FROM RoleplayScene')).map((row) => fromRow(SCENE, row));
  }

  async findRoleplaySceneById(id: number): Promise<RoleplayScene | null> {
    const row = await this.row('SELECT * FROM RoleplayScene WHERE Id = ?', id);
    return row && fromRow(SCENE, row);
  }

  /** The scene and its own characters, or nothing. The first result has the new id. */
  insertRoleplayScene(scene: RoleplaySceneInput, characters: SceneCharacterInput[] = []): Promise<ResultSet[]> {
    return this.db.batch([
      insertInto('RoleplayScene', sceneValues(scene)),
      ...characters.map((character) => writeCharacter({ insertIdOf: 0 }, character)),
    ]);
  }

  /** Characters that aren't given are deleted. The others keep their ids: lines of earlier chats name them. */
  updateRoleplayScene(
    { id, ...scene }: RoleplaySceneInput & { id: number },
    characters: SceneCharacterInput[] = [],
  ): Promise<ResultSet[]> {
    return this.db.batch([
      update('RoleplayScene', id, sceneValues(scene)),
      deleteCharactersOf(id),
      ...characters.map((character) => writeCharacter(id, character)),
    ]);
  }

  async getAllRoleplaySceneCharacters(): Promise<RoleplaySceneCharacter[]> {
    return (await this.rows('SELECT * FROM RoleplaySceneCharacter')).map((row) => fromRow(SCENE_CHARACTER, row));
  }

  async findRoleplaySceneCharactersBySceneId(sceneId: number): Promise<RoleplaySceneCharacter[]> {
    const rows = await this.rows('SELECT * FROM RoleplaySceneCharacter WHERE RoleplaySceneId = ?', sceneId);
    return rows.map((row) => fromRow(SCENE_CHARACTER, row));
  }

  async deleteRoleplaySceneById(id: number): Promise<void> {
    await this.db.batch([deleteCharactersOf(id), { sql: 'DELETE FROM RoleplayScene WHERE Id = ?', values: [id] }]);
  }
}

/** `NonInteractive` isn't the app's to write. */
function sceneValues({ basicMode, ...scene }: RoleplaySceneInput) {
  const { id: _id, nonInteractive: _, ...columns } = SCENE;
  return toValues(columns, { ...scene, basicMode: basicMode ? 1 : 0 });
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
