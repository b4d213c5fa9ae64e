import type { ResultSet, Row } from '../../../phone/ports/database.ts';
import { type ImportStatement, importStatements } from './importing.ts';
import {
  type Columns,
  type Connection,
  executeSqlSuppressErrors,
  fromRow,
  insertInto,
  Repository,
  toValues,
  update,
} from './sql.ts';

/** A character the user made. Elsewhere its id is "custom-" and this row's id. */
export interface UserCharacterV2 {
  id: number;
  /** Pictures are relative to the documents folder. */
  image: string | null;
  backgroundImage: string | null;
  /** A picture, or "rive-" and the name of a built-in animated background. */
  chatBackgroundImage: string | null;
  /** The file name of an animation, or a Live2D model. */
  chatAnimatedBackgroundImage: string | null;
  /** The card's JSON text. */
  tavernCharacterCard: string | null;
  personalityHubId: number | null;
  voiceId: string | null;
  /** 0 or 1. */
  enableToolkit: number;
  temp: number | null;
  dynTempRange: number | null;
  topP: number | null;
  minP: number | null;
  sdModelId: string | null;
  sdNegativePrompt: string | null;
  sdSteps: number | null;
  sdCFG: number | null;
  allowSendImg: boolean;
  /** Phrases joined with ",". */
  imgGenFallbackPhrase: string | null;
  alwaysIncludeCharDescInImgPrompt: boolean;
  imgPromptPrefix: string | null;
  /** Ids joined with ",". */
  agentIds: string | null;
  referenceDocIds: string | null;
}

/** What the editor saves. An id of 0 makes a new character. */
export type UserCharacterV2Input = Omit<UserCharacterV2, 'sdNegativePrompt' | 'sdSteps' | 'sdCFG'>;

const CHARACTER: Columns<UserCharacterV2> = {
  id: 'Id',
  image: 'Image',
  backgroundImage: 'BackgroundImage',
  chatBackgroundImage: 'ChatBackgroundImage',
  chatAnimatedBackgroundImage: 'ChatAnimatedBackgroundImage',
  tavernCharacterCard: 'TavernCharacterCard',
  personalityHubId: 'PersonalityHubId',
  voiceId: 'VoiceId',
  enableToolkit: 'EnableToolkit',
  temp: 'Temp',
  dynTempRange: 'DynTempRange',
  topP: 'TopP',
  minP: 'MinP',
  sdModelId: 'SDModelId',
  sdNegativePrompt: 'SDNegativePrompt',
  sdSteps: 'SDSteps',
  sdCFG: 'SDCFG',
  allowSendImg: 'AllowSendImg',
  imgGenFallbackPhrase: 'ImgGenFallbackPhrase',
  alwaysIncludeCharDescInImgPrompt: 'AlwaysIncludeCharDescInImgPrompt',
  imgPromptPrefix: 'ImgPromptPrefix',
  agentIds: 'AgentIds',
  referenceDocIds: 'ReferenceDocIds',
};

const TABLE = `
  CREATE TABLE IF NOT EXISTS UserCharacterV2 (
    Id INTEGER PRIMARY KEY AUTOINCREMENT,
    Image TEXT,
    BackgroundImage TEXT,
    ChatBackgroundImage TEXT,
    TavernCharacterCard TEXT,
    PersonalityHubId INTEGER,
    EnableToolkit INTEGER NOT NULL DEFAULT 0,
    Temp INTEGER,
    DynTempRange INTEGER,
    TopP INTEGER,
    MinP INTEGER,
    VoiceId TEXT,
    SDModelId TEXT,
    SDNegativePrompt TEXT,
    SDSteps INTEGER,
    SDCFG INTEGER,
    AllowSendImg INTEGER NOT NULL DEFAULT 0,
    ImgGenFallbackPhrase TEXT,
    AlwaysIncludeCharDescInImgPrompt INTEGER NOT NULL DEFAULT 0,
    ChatAnimatedBackgroundImage TEXT,
    ImgPromptPrefix TEXT,
    AgentIds TEXT
  )`;

export class DBCharacterService extends Repository {
  static async initDb(connection: Connection): Promise<void> {
    await Promise.all([
      connection.execute(TABLE),
      executeSqlSuppressErrors(connection, 'ALTER TABLE UserCharacterV2 ADD COLUMN ReferenceDocIds TEXT'),
    ]);
  }

  /** The steps that replace the whole table. */
  importData(characters: UserCharacterV2[]): ImportStatement[] {
    const inserts = importStatements('Importing user character v2', characters, (character) =>
      insertInto('UserCharacterV2', toCharacterValues(CHARACTER, character)),
    );
    return [{ sql: 'DELETE FROM UserCharacterV2' }, ...inserts];
  }

  mapRowToUserCharacterV2(row: Row): UserCharacterV2 {
    return {
      ...fromRow(CHARACTER, row),
      allowSendImg: row.AllowSendImg === 1,
      alwaysIncludeCharDescInImgPrompt: row.AlwaysIncludeCharDescInImgPrompt === 1,
    };
  }

  async findUserCharacterById(id: number): Promise<UserCharacterV2 | null> {
    const row = await this.row('SELECT * FROM UserCharacterV2 WHERE Id = ?', id);
    return row && this.mapRowToUserCharacterV2(row);
  }

  /** Gives the row's id. */
  async insertOrUpdateUserCharacterV2({ id, ...character }: UserCharacterV2Input): Promise<number> {
    const { id: _id, sdNegativePrompt: _negative, sdSteps: _steps, sdCFG: _cfg, ...columns } = CHARACTER;
    const values = toCharacterValues(columns, character);
    if (!(id > 0)) return (await this.run(insertInto('UserCharacterV2', values)))[0]?.insertId ?? 0;
    const [result] = await this.run(update('UserCharacterV2', id, values));
    if (!result?.rowsAffected) throw new Error(`Character ID ${id} not found`);
    return id;
  }

  async getAllUserCharacters(): Promise<UserCharacterV2[]> {
    const rows = await this.rows('SELECT * FROM UserCharacterV2 ORDER BY Id');
    return rows.map((row) => this.mapRowToUserCharacterV2(row));
  }

  deleteUserCharacterById(id: number): Promise<ResultSet[]> {
    return this.write('DELETE FROM UserCharacterV2 WHERE Id = ?', id);
  }
}

/** Flags become 0 or 1, also where a record from elsewhere lacks them. */
function toCharacterValues(columns: Partial<Columns<UserCharacterV2>>, character: Partial<UserCharacterV2>) {
  const { enableToolkit, allowSendImg, alwaysIncludeCharDescInImgPrompt } = character;
  return {
    ...toValues(columns, character),
    EnableToolkit: enableToolkit ? 1 : 0,
    AllowSendImg: allowSendImg === true ? 1 : 0,
    AlwaysIncludeCharDescInImgPrompt: alwaysIncludeCharDescInImgPrompt === true ? 1 : 0,
  };
}
