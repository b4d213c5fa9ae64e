import { BENCHMARK_RUNS } from './BenchmarkTable.ts';
import { IMPRESSIONS } from './CharImpressionTable.ts';
import { CHATS, MESSAGES } from './ChatTables.ts';
import { USER_CHARACTERS } from './DBCharacterService.ts';
import { COLLECTED_CHATS, MEMORIES } from './DBMemoryService.ts';
import { CHUNKS, DOCUMENTS } from './DBReferenceService.ts';
import { defineTable } from './defineTable.ts';
import { EVENTS } from './EventTable.ts';
import { QUICK_ACTIONS } from './QuickActionTable.ts';
import { SCENE_CHARACTERS, SCENES } from './RoleplaySceneTable.ts';
import { UNREAD_MESSAGES } from './UnreadMessageTable.ts';

/** SQLite's own table of the highest id each table ever had. Settings may still hold ids of deleted rows. */
const HIGHEST_IDS = defineTable<{ name: string; seq: number }>({
  name: 'sqlite_sequence',
  title: 'ids',
  columns: { name: 'name', seq: 'seq' },
  create: [],
});

/**
 * All tables, by their names in a backup and in its order. Times are milliseconds since the epoch. INTEGER columns may hold
 * fractions.
 */
export const TABLES = {
  chatHistoryGroup: CHATS,
  ChatHistory: MESSAGES,
  Events: EVENTS,
  RoleplayScene: SCENES,
  RoleplaySceneCharacter: SCENE_CHARACTERS,
  UserCharacterV2: USER_CHARACTERS,
  Memories: MEMORIES,
  UnreadMessage: UNREAD_MESSAGES,
  ReferenceDocuments: DOCUMENTS,
  ReferenceChunks: CHUNKS,
  QuickActions: QUICK_ACTIONS,
  CharImpressions: IMPRESSIONS,
  ModelBenchmarkRuns: BENCHMARK_RUNS,
  CollectedChats: COLLECTED_CHATS,
  HighestIds: HIGHEST_IDS,
};

export type BackupKey = keyof typeof TABLES;
