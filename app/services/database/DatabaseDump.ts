import { DBCharacterService } from './DBCharacterService.ts';
import { DBMemoryService } from './DBMemoryService.ts';
import { DBReferenceService } from './DBReferenceService.ts';
import { DUMPED_TABLES, type DumpedTableKey, toDumpedRow } from './dumpedTables.ts';
import { Repository } from './sql.ts';

/** The rows of every table, under these keys in this order. */
export const DUMP_KEYS = [
  'chatHistoryGroup',
  'ChatHistory',
  'Events',
  'RoleplayScene',
  'RoleplaySceneCharacter',
  'UserCharacterV2',
  'Memories',
  'UnreadMessage',
  'ReferenceDocuments',
  'ReferenceChunks',
  'QuickActions',
  'CharImpressions',
  'ModelBenchmarkRuns',
  'CollectedChats',
] as const;

type Key = (typeof DUMP_KEYS)[number];
export type Dump = Record<Key, object[]>;

/** Messages in one answer: the interface may draw between two. */
const AT_A_TIME = 2000;

/** The whole database as one record. */
export class DatabaseDump extends Repository {
  async dumpDataAsJSON(): Promise<Dump> {
    const { db } = this;
    const ends = await this.everyNthMessage();
    const repositories: Partial<Record<Key, () => Promise<object[]>>> = {
      ChatHistory: () => this.dumpMessages(ends),
      UserCharacterV2: () => new DBCharacterService(db).getAllUserCharacters(),
      Memories: () => new DBMemoryService(db).getAllMemories(),
      ReferenceDocuments: () => new DBReferenceService(db).getAllReferenceDocs(),
      ReferenceChunks: () => new DBReferenceService(db).getAllReferenceChunks(),
    };
    // Asked for all at once, so that no write comes between them.
    const lists = DUMP_KEYS.map(async (key) => [key, await (repositories[key]?.() ?? this.dumpTable(key))]);
    return Object.fromEntries(await Promise.all(lists));
  }

  private async dumpTable(key: Key): Promise<object[]> {
    const table = DUMPED_TABLES[key as DumpedTableKey];
    return (await this.rows(`SELECT * FROM ${table.name}`)).map((row) => toDumpedRow(table, row));
  }

  /** There may be very many: each portion ends with one of these ids. */
  private async dumpMessages(ends: number[]): Promise<object[]> {
    const messages: object[] = [];
    const starts = [Number.MIN_SAFE_INTEGER, ...ends];
    const portions = starts.map((start, index) =>
      this.rows(
        'SELECT * FROM ChatHistory WHERE Id > ? AND Id <= ? ORDER BY Id',
        start,
        starts[index + 1] ?? Number.MAX_SAFE_INTEGER,
      ),
    );
    for (const portion of portions) {
      for (const row of await portion) messages.push(toDumpedRow(DUMPED_TABLES.ChatHistory, row));
    }
    return messages;
  }

  private async everyNthMessage(): Promise<number[]> {
    const rows = await this.rows(
      'SELECT Id FROM (SELECT Id, ROW_NUMBER() OVER (ORDER BY Id) AS Place FROM ChatHistory) WHERE Place % ? = 0',
      AT_A_TIME,
    );
    return rows.map(({ Id }) => Id);
  }
}
