import type { Statement } from '../../../phone/ports/database.ts';
import { t } from '../../i18n/translation.ts';
import { type BackupKey, TABLES } from './allTables.ts';
import { FILL_COLLECTED_CHATS } from './DBMemoryService.ts';
import { SET_RESTORE_MARK } from './RestoreMark.ts';
import { readLists } from './readLists.ts';
import { Repository } from './sql.ts';
import { type GivenRecord, withoutForeignPaths } from './storedPaths.ts';

type Progress = (text: string) => void;
type Pieces = AsyncIterable<string> | Iterable<string>;

/** The name of the memories in early backups. */
const OLD_MEMORIES = 'ConversationSummary';
type GivenKey = BackupKey | typeof OLD_MEMORIES;
const GIVEN_TABLES = { ...TABLES, [OLD_MEMORIES]: TABLES.Memories };

const ROWS_PER_STATEMENT = 1000;

/** Rows are first read into temporary tables, and copied once all of them are there. */
const stagingTable = (key: GivenKey) => `temp.Staged${key}`;

/** Keeps new rows from getting the ids of deleted ones, here or in the backup. */
const RESTORE_HIGHEST_IDS: Statement[] = [
  `INSERT INTO ${stagingTable('HighestIds')} SELECT * FROM sqlite_sequence`,
  'DELETE FROM sqlite_sequence',
  `INSERT INTO sqlite_sequence SELECT name, MAX(CAST(seq AS INTEGER)) FROM ${stagingTable('HighestIds')} GROUP BY name`,
].map((sql) => ({ sql }));

/** Replaces the whole database by that of a backup. Rows keep their ids. */
export class DatabaseRestore extends Repository {
  /**
   * Changes everything or nothing. `beforeWriting` runs when the whole text has been read and is valid. From then on
   * `isRestoring` is true, until the caller has restored the files too and calls `endRestore`.
   */
  async restoreDataFromJSON(pieces: Pieces, progress: Progress, beforeWriting?: () => Promise<void>): Promise<void> {
    try {
      const counts = await this.stageRows(pieces);
      if (!counts.size) throw new Error('It holds no data of Veyra.');
      await beforeWriting?.();
      await this.replaceAll(counts, progress);
    } finally {
      await this.dropStagingTables();
    }
  }

  /** Gives the number of rows of each list in the backup. */
  private async stageRows(pieces: Pieces): Promise<Map<GivenKey, number>> {
    await this.dropStagingTables();
    const counts = new Map<GivenKey, number>();
    for await (const [name, rows] of readLists(pieces)) {
      if (!Object.hasOwn(GIVEN_TABLES, name)) continue;
      const key = name as GivenKey;
      const inserts = this.stagingInserts(key, rows);
      const count = counts.get(key);
      const make = { sql: `CREATE TEMP TABLE Staged${key} AS SELECT * FROM ${GIVEN_TABLES[key].name} WHERE 0` };
      await this.db.batch(count === undefined ? [make, ...inserts] : inserts);
      counts.set(key, (count ?? 0) + inserts.length);
    }
    return counts;
  }

  private stagingInserts(key: GivenKey, rows: unknown[] | undefined): Statement[] {
    const damaged = new Error(t('Its list "{{key}}" is damaged.', { key }));
    if (!rows?.every(isRecord)) throw damaged;
    const checked = rows.map((row) => withoutForeignPaths(key, row));
    const inserts = GIVEN_TABLES[key].importData(checked as never[], stagingTable(key));
    if (!inserts.every(({ values = [] }) => values.every(isSqlValue))) throw damaged;
    return inserts;
  }

  private async replaceAll(counts: Map<GivenKey, number>, progress: Progress): Promise<void> {
    const replaced = this.findReplaced(counts);
    const deleting = replaced.flatMap((key) => GIVEN_TABLES[key].deleteAll);
    const taking = replaced.flatMap((key) => this.copyStaged(key, counts.get(key) ?? 0));
    const ending: Statement[] = [
      ...(counts.has('CollectedChats') ? [] : [FILL_COLLECTED_CHATS]),
      ...(counts.has('HighestIds') ? RESTORE_HIGHEST_IDS : []),
      SET_RESTORE_MARK,
    ];
    progress('Deleting all data...');
    await this.db.batch([...deleting, ...taking, ...ending], (done) => {
      const step = taking[done - deleting.length - 1];
      if (!step) return;
      const [after, upTo] = step.values;
      for (let row = after + 1; row <= upTo; row++) progress(`${step.progress} ${row}/${step.count}...`);
    });
  }

  /** Characters and references stay if the backup has none. */
  private findReplaced(counts: Map<GivenKey, number>): GivenKey[] {
    const hasReferences = counts.has('ReferenceDocuments') && counts.has('ReferenceChunks');
    const isOld = counts.has(OLD_MEMORIES) && !counts.has('Memories');
    const exceptions: Partial<Record<GivenKey, boolean>> = {
      UserCharacterV2: counts.has('UserCharacterV2'),
      ReferenceDocuments: hasReferences,
      ReferenceChunks: hasReferences,
      Memories: !isOld,
      [OLD_MEMORIES]: isOld,
      HighestIds: false,
    };
    return (Object.keys(GIVEN_TABLES) as GivenKey[]).filter((key) => exceptions[key] ?? true);
  }

  private copyStaged(key: GivenKey, count: number) {
    const { name, title } = GIVEN_TABLES[key];
    return Array.from({ length: Math.ceil(count / ROWS_PER_STATEMENT) }, (_, index) => ({
      sql: `INSERT INTO ${name} SELECT * FROM ${stagingTable(key)} WHERE rowid > ? AND rowid <= ?`,
      values: [index * ROWS_PER_STATEMENT, Math.min((index + 1) * ROWS_PER_STATEMENT, count)] as [number, number],
      progress: `Importing ${title}`,
      count,
    }));
  }

  private async dropStagingTables(): Promise<void> {
    const keys = Object.keys(GIVEN_TABLES) as GivenKey[];
    await this.db.batch(keys.map((key) => ({ sql: `DROP TABLE IF EXISTS ${stagingTable(key)}` })));
  }
}

const isRecord = (value: unknown): value is GivenRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

const isSqlValue = (value: unknown) => typeof value !== 'object' || value === null;
