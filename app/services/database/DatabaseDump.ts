import type { Row } from '../../../phone/ports/database.ts';
import { TABLES } from './allTables.ts';
import { Repository } from './sql.ts';

const ROWS_PER_READ = 500;

/** Writes the database as JSON: an object with a list for each table. */
export class DatabaseDump extends Repository {
  /** Yields the text in pieces, as it may be longer than the longest string. Later writes don't show in it. */
  async *dumpDataAsJSON(): AsyncGenerator<string> {
    await this.db.openSnapshot();
    try {
      let before = '{';
      for (const [key, { name, isBackedUp, toRecord }] of Object.entries(TABLES)) {
        yield `${before}${JSON.stringify(key)}:[`;
        let between = '';
        for await (const rows of this.rowsOf(name, isBackedUp)) {
          yield between + JSON.stringify(rows.map((row) => toRecord(row))).slice(1, -1);
          between = ',';
        }
        before = '],';
      }
      yield ']}';
    } finally {
      await this.db.closeSnapshot();
    }
  }

  private async *rowsOf(table: string, condition: string): AsyncGenerator<Row[]> {
    let last = Number.MIN_SAFE_INTEGER;
    while (true) {
      const [found] = await this.db.readSnapshot(
        `SELECT *, rowid AS RowId FROM ${table} WHERE rowid > ? AND ${condition} ORDER BY rowid LIMIT ?`,
        [last, ROWS_PER_READ],
      );
      const rows = found?.rows ?? [];
      if (!rows.length) return;
      yield rows;
      last = rows.at(-1)?.RowId;
    }
  }
}
