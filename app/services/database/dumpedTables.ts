import type { Row, SqlValue, Statement } from '../../../phone/ports/database.ts';
import { toEventTime } from './EventTable.ts';
import { insertInto } from './sql.ts';

/** A row as a dump holds it. */
export type DumpedRow = Record<string, unknown>;

interface DumpedTable {
  name: string;
  /** What its rows are called while they come back. */
  title: string;
  /** Columns by the names of their fields. */
  columns: [field: string, column: string][];
}

const table = (name: string, title: string, columns: string): DumpedTable => ({
  name,
  title,
  columns: columns.split(' ').map((column) => [fieldOf(column), column]),
});

/** By their keys in a dump. What other repositories keep isn't here. */
export const DUMPED_TABLES = {
  chatHistoryGroup: table(
    'ChatHistoryGroup',
    'chat history groups',
    'SessionId Name ChatType DisplayPrompt CharacterId OverrideGreeting OverrideScene Created RoleplayId MetaData',
  ),
  ChatHistory: table(
    'ChatHistory',
    'chat history',
    'Id SessionId Timestamp Message CharacterId DisplayName DisplayMsg ImgPath NonLocal',
  ),
  Events: table('Events', 'events', 'Id Name EventDateTime Completed Context'),
  RoleplayScene: table(
    'RoleplayScene',
    'roleplay scenes',
    'Id Name Description Image BackgroundImage ChatBackgroundImage Interactivity Participants AttachedLorebookIds BasicMode NonInteractive',
  ),
  RoleplaySceneCharacter: table(
    'RoleplaySceneCharacter',
    'roleplay scene characters',
    'Id RoleplaySceneId Name Description',
  ),
  UnreadMessage: table('UnreadMessage', 'unread messages', 'Id Timestamp Message CharacterId SessionId'),
  QuickActions: table('QuickActions', 'quick actions', 'Id Title Prompt Instructions CharacterId'),
  CollectedChats: table('CollectedChats', 'collected chats', 'SessionId CollectedUntil'),
  CharImpressions: table('CharImpressions', 'character impressions', 'CharacterId Impression MaxTimestamp'),
  ModelBenchmarkRuns: table(
    'ModelBenchmarkRuns',
    'model benchmark runs',
    'Id ModelName DateRun TimeTakenMs PrefillTps DecodeTps MaxRam MaxCpu Prompt Antiprompt Response HardwareAcceleration NGL',
  ),
};

export type DumpedTableKey = keyof typeof DUMPED_TABLES;

/** Where a dump holds another form than the table. */
const TO_DUMP: Record<string, (stored: SqlValue) => unknown> = {
  EventDateTime: (stored) => (stored ? new Date(`${String(stored).replace(' ', 'T')}Z`) : null),
  Completed: (stored) => stored === 1,
};
const TO_TABLE: Record<string, (dumped: unknown) => SqlValue> = {
  EventDateTime: (dumped) => (typeof dumped === 'string' ? toEventTime(dumped) : null),
  Completed: (dumped) => (dumped === true ? 1 : 0),
  // Early backups don't say whether a message left the device.
  NonLocal: (dumped) => (dumped as SqlValue) ?? 0,
};

export function toDumpedRow({ columns }: DumpedTable, row: Row): DumpedRow {
  const dumped: DumpedRow = {};
  for (const [field, column] of columns) {
    const stored = row[column] ?? null;
    const convert = TO_DUMP[column];
    dumped[field] = convert ? convert(stored) : stored;
  }
  return dumped;
}

export function insertDumpedRow({ name, columns }: DumpedTable, dumped: DumpedRow): Statement {
  const values: Record<string, SqlValue> = {};
  for (const [field, column] of columns) {
    const value = dumped[field] ?? null;
    const convert = TO_TABLE[column];
    values[column] = convert ? convert(value) : (value as SqlValue);
  }
  return insertInto(name, values);
}

function fieldOf(column: string): string {
  return column === 'NGL' ? 'ngl' : column.charAt(0).toLowerCase() + column.slice(1);
}
