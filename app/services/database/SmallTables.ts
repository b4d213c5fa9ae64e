import type { ResultSet, Row } from '../../../phone/ports/database.ts';
import { ChatTables } from './ChatTables.ts';
import { type Columns, fromRow, insertInto, toValues, update } from './sql.ts';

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

export interface RoleplaySceneCharacter {
  id: number;
  roleplaySceneId: number;
  name: string;
  description: string | null;
}

export interface ReminderEvent {
  id: number;
  name: string;
  eventDateTime: Date | null;
  completed: boolean;
  context: string | null;
}

/** A message that a character sent by itself. */
export interface UnreadMessage {
  id: number;
  /** When its notice fires. */
  timestamp: number;
  message: string;
  characterId: string;
  /** The session it continues. */
  sessionId: string | null;
}

export interface QuickAction {
  /** 0 for a built-in template, which is never stored. */
  id: number;
  title: string;
  /** May hold "{{context}}". */
  prompt: string;
  instructions: string | null;
  /** None means the default character. */
  characterId: string | null;
}

/** What a character has written about the user. */
export interface CharImpression {
  characterId: string;
  impression: string;
  maxTimestamp: number;
}

export interface ModelBenchmarkRun {
  id: number;
  modelName: string;
  /** ISO 8601. */
  dateRun: string;
  timeTakenMs: number;
  prefillTps: number;
  decodeTps: number;
  maxRam: number;
  maxCpu: number;
  prompt: string;
  antiprompt: string;
  response: string;
  hardwareAcceleration: string;
  /** Model layers on the accelerator. */
  ngl: number;
}

export interface ModelBenchmarkSummary {
  modelName: string;
  runs: number;
  avgTimeTakenMs: number;
  avgPrefillTps: number;
  avgDecodeTps: number;
  avgMaxRam: number;
  avgMaxCpu: number;
}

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

const UNREAD: Columns<UnreadMessage> = {
  id: 'Id',
  timestamp: 'Timestamp',
  message: 'Message',
  characterId: 'CharacterId',
  sessionId: 'SessionId',
};

const QUICK_ACTION: Columns<QuickAction> = {
  id: 'Id',
  title: 'Title',
  prompt: 'Prompt',
  instructions: 'Instructions',
  characterId: 'CharacterId',
};

const IMPRESSION: Columns<CharImpression> = {
  characterId: 'CharacterId',
  impression: 'Impression',
  maxTimestamp: 'MaxTimestamp',
};

const BENCHMARK: Columns<ModelBenchmarkRun> = {
  id: 'Id',
  modelName: 'ModelName',
  dateRun: 'DateRun',
  timeTakenMs: 'TimeTakenMs',
  prefillTps: 'PrefillTps',
  decodeTps: 'DecodeTps',
  maxRam: 'MaxRam',
  maxCpu: 'MaxCpu',
  prompt: 'Prompt',
  antiprompt: 'Antiprompt',
  response: 'Response',
  hardwareAcceleration: 'HardwareAcceleration',
  ngl: 'NGL',
};

/** The tables around the chats: scenes, events, unread messages, quick actions, impressions and benchmark runs. */
export class SmallTables extends ChatTables {
  async getAllRoleplayScenes(): Promise<RoleplayScene[]> {
    return (await this.rows('SELECT * FROM RoleplayScene')).map((row) => fromRow(SCENE, row));
  }

  async findRoleplaySceneById(id: number): Promise<RoleplayScene | null> {
    const row = await this.row('SELECT * FROM RoleplayScene WHERE Id = ?', id);
    return row && fromRow(SCENE, row);
  }

  insertRoleplayScene(scene: RoleplaySceneInput): Promise<ResultSet[]> {
    return this.run(insertInto('RoleplayScene', sceneValues(scene)));
  }

  updateRoleplayScene({ id, ...scene }: RoleplaySceneInput & { id: number }): Promise<ResultSet[]> {
    return this.run(update('RoleplayScene', id, sceneValues(scene)));
  }

  async getAllRoleplaySceneCharacters(): Promise<RoleplaySceneCharacter[]> {
    return (await this.rows('SELECT * FROM RoleplaySceneCharacter')).map((row) => fromRow(SCENE_CHARACTER, row));
  }

  async findRoleplaySceneCharactersBySceneId(sceneId: number): Promise<RoleplaySceneCharacter[]> {
    const rows = await this.rows('SELECT * FROM RoleplaySceneCharacter WHERE RoleplaySceneId = ?', sceneId);
    return rows.map((row) => fromRow(SCENE_CHARACTER, row));
  }

  /** Replaces all characters of the scene. */
  async updateRoleplaySceneCharacters(
    sceneId: number,
    characters: Pick<RoleplaySceneCharacter, 'name' | 'description'>[],
  ): Promise<void> {
    const inserts = characters.map(({ name, description }) =>
      insertInto('RoleplaySceneCharacter', { RoleplaySceneId: sceneId, Name: name, Description: description }),
    );
    await this.db.batch([deleteCharactersOf(sceneId), ...inserts]);
  }

  async deleteRoleplaySceneById(id: number): Promise<void> {
    await this.db.batch([deleteCharactersOf(id), { sql: 'DELETE FROM RoleplayScene WHERE Id = ?', values: [id] }]);
  }

  /** The time is ISO 8601 in UTC. */
  insertEvent(
    name: string,
    eventDateTime: string | null,
    context: string | null,
    completed = false,
  ): Promise<ResultSet[]> {
    const time = eventDateTime && toEventTime(eventDateTime);
    return this.run(insertInto('Events', { Name: name, EventDateTime: time, Context: context, Completed: completed }));
  }

  async getEvents(): Promise<ReminderEvent[]> {
    return (await this.rows('SELECT * FROM Events ORDER BY EventDateTime')).map(toEvent);
  }

  /** Both ends included. */
  async findEventsBetweenDates(from: Date, to: Date): Promise<ReminderEvent[]> {
    const rows = await this.rows(
      'SELECT * FROM Events WHERE EventDateTime BETWEEN ? AND ? ORDER BY EventDateTime',
      toEventTime(from.toISOString()),
      toEventTime(to.toISOString()),
    );
    return rows.map(toEvent);
  }

  /** Takes the time as the table holds it: "2024-05-01 13:45:00" in UTC. */
  updateEvent(id: number, name: string, eventDateTime: string | null, completed: number): Promise<ResultSet[]> {
    return this.run(update('Events', id, { Name: name, EventDateTime: eventDateTime, Completed: completed }));
  }

  deleteEventById(id: number): Promise<ResultSet[]> {
    return this.write('DELETE FROM Events WHERE Id = ?', id);
  }

  insertUnreadMessage(
    timestamp: number,
    message: string,
    characterId: string,
    sessionId: string | null,
  ): Promise<ResultSet[]> {
    const values = { Timestamp: timestamp, Message: message, CharacterId: characterId, SessionId: sessionId };
    return this.run(insertInto('UnreadMessage', values));
  }

  /** Those already due, the newest first. */
  async getAllUnreadMessages(offset = 0, limit = 10, before = 0): Promise<UnreadMessage[]> {
    const rows = await this.rows(
      'SELECT * FROM UnreadMessage WHERE Timestamp < ? ORDER BY Timestamp DESC LIMIT ? OFFSET ?',
      before || Date.now(),
      limit,
      offset,
    );
    return rows.map((row) => fromRow(UNREAD, row));
  }

  async findUnreadMessageById(id: number): Promise<UnreadMessage | null> {
    const row = await this.row('SELECT * FROM UnreadMessage WHERE Id = ?', id);
    return row && fromRow(UNREAD, row);
  }

  /** Due or not. */
  async findUnreadMessagesByCharacterId(characterId: string): Promise<UnreadMessage[]> {
    const rows = await this.rows('SELECT * FROM UnreadMessage WHERE CharacterId = ?', characterId);
    return rows.map((row) => fromRow(UNREAD, row));
  }

  deleteUnreadMessageById(id: number): Promise<ResultSet[]> {
    return this.write('DELETE FROM UnreadMessage WHERE Id = ?', id);
  }

  deleteAllUnreadMessages(): Promise<ResultSet[]> {
    return this.write('DELETE FROM UnreadMessage');
  }

  async getAllQuickActions(): Promise<QuickAction[]> {
    return (await this.rows('SELECT * FROM QuickActions')).map((row) => fromRow(QUICK_ACTION, row));
  }

  insertQuickAction(
    title: string,
    prompt: string,
    instructions: string | null,
    characterId: string | null,
  ): Promise<ResultSet[]> {
    const values = { Title: title, Prompt: prompt, Instructions: instructions, CharacterId: characterId };
    return this.run(insertInto('QuickActions', values));
  }

  updateQuickAction({ id, ...changes }: QuickAction): Promise<ResultSet[]> {
    const { id: _, ...columns } = QUICK_ACTION;
    return this.run(update('QuickActions', id, toValues(columns, changes)));
  }

  deleteQuickActionById(id: number): Promise<ResultSet[]> {
    return this.write('DELETE FROM QuickActions WHERE Id = ?', id);
  }

  async getAllCharImpressions(): Promise<CharImpression[]> {
    return (await this.rows('SELECT * FROM CharImpressions')).map((row) => fromRow(IMPRESSION, row));
  }

  async findImpressionByCharacterId(characterId: string): Promise<CharImpression | null> {
    const row = await this.row('SELECT * FROM CharImpressions WHERE CharacterId = ?', characterId);
    return row && fromRow(IMPRESSION, row);
  }

  insertOrUpdateImpression(characterId: string, impression: string, maxTimestamp: number): Promise<ResultSet[]> {
    const values = toValues(IMPRESSION, { characterId, impression, maxTimestamp });
    return this.run(insertInto('CharImpressions', values, 'INSERT OR REPLACE'));
  }

  deleteCharImpressionByCharacterId(characterId: string): Promise<ResultSet[]> {
    return this.write('DELETE FROM CharImpressions WHERE CharacterId = ?', characterId);
  }

  insertModelBenchmarkRun(run: Omit<ModelBenchmarkRun, 'id'>): Promise<ResultSet[]> {
    const { id: _, ...columns } = BENCHMARK;
    return this.run(insertInto('ModelBenchmarkRuns', toValues(columns, run)));
  }

  async findModelBenchmarkRunsByName(modelName: string): Promise<ModelBenchmarkRun[]> {
    const rows = await this.rows('SELECT * FROM ModelBenchmarkRuns WHERE ModelName = ?', modelName);
    return rows.map((row) => fromRow(BENCHMARK, row));
  }

  async findModelBenchmarkRunById(id: number): Promise<ModelBenchmarkRun | null> {
    const row = await this.row('SELECT * FROM ModelBenchmarkRuns WHERE Id = ?', id);
    return row && fromRow(BENCHMARK, row);
  }

  /** The means over each model's runs. */
  async aggregateModelBenchmarkRuns(): Promise<ModelBenchmarkSummary[]> {
    const rows = await this.rows(
      `SELECT ModelName AS modelName, COUNT(*) AS runs, AVG(TimeTakenMs) AS avgTimeTakenMs,
         AVG(PrefillTps) AS avgPrefillTps, AVG(DecodeTps) AS avgDecodeTps, AVG(MaxRam) AS avgMaxRam,
         AVG(MaxCpu) AS avgMaxCpu
       FROM ModelBenchmarkRuns GROUP BY ModelName`,
    );
    return rows as ModelBenchmarkSummary[];
  }

  deleteModelBenchmarkRunsById(id: number): Promise<ResultSet[]> {
    return this.write('DELETE FROM ModelBenchmarkRuns WHERE Id = ?', id);
  }
}

/** `NonInteractive` isn't the app's to write. */
function sceneValues({ basicMode, ...scene }: RoleplaySceneInput) {
  const { id: _id, nonInteractive: _, ...columns } = SCENE;
  return toValues(columns, { ...scene, basicMode: basicMode ? 1 : 0 });
}

function deleteCharactersOf(sceneId: number) {
  return { sql: 'DELETE FROM RoleplaySceneCharacter WHERE RoleplaySceneId = ?', values: [sceneId] };
}

/** "2024-05-01T13:45:00.000Z" becomes "2024-05-01 13:45:00", whose order as text is that of time. */
export function toEventTime(iso: string): string {
  return iso.replace('T', ' ').slice(0, 19);
}

function toEvent(row: Row): ReminderEvent {
  return {
    id: row.Id,
    name: row.Name,
    eventDateTime: row.EventDateTime ? new Date(`${row.EventDateTime.replace(' ', 'T')}Z`) : null,
    completed: row.Completed === 1,
    context: row.Context ?? null,
  };
}
