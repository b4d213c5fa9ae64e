import type { Row } from '../../../phone/ports/database.ts';
import { type Connection, executeSqlSuppressErrors } from './sql.ts';

/** How well a found row matches. */
export interface Match {
  /** The best matching fragment. */
  highlight: string;
  /** Smaller is better. */
  relevance: number;
}

/** Makes the texts of a table searchable. It keeps no texts of its own: triggers keep it in step with the table. */
export class FullTextIndex {
  private readonly name: string;

  constructor(
    private readonly table: string,
    private readonly columns: string[],
    /** What the names of its triggers begin with. */
    private readonly triggers: string,
  ) {
    this.name = `${table}_FullTextIndex`;
  }

  async create(connection: Connection): Promise<void> {
    const { name, table, columns } = this;
    const texts = columns.join(', ');
    const of = (row: 'old' | 'new') => columns.map((column) => `${row}.${column}`).join(', ');
    const addNew = `INSERT INTO ${name} (rowid, ${texts}) VALUES (new.Id, ${of('new')});`;
    const dropOld = `INSERT INTO ${name} (${name}, rowid, ${texts}) VALUES ('delete', old.Id, ${of('old')});`;
    await Promise.all([
      executeSqlSuppressErrors(
        connection,
        `CREATE VIRTUAL TABLE IF NOT EXISTS ${name} USING fts5(${texts}, content='${table}', content_rowid='Id')`,
      ),
      // Rows older than the index: without their texts in it they can't be changed or deleted.
      executeSqlSuppressErrors(
        connection,
        `INSERT INTO ${name} (${name}) SELECT 'rebuild'
         WHERE (SELECT COUNT(*) FROM ${name}_docsize) <> (SELECT COUNT(*) FROM ${table})`,
      ),
      connection.batch([
        this.trigger('ai', 'INSERT', addNew),
        this.trigger('au', 'UPDATE', `${dropOld} ${addNew}`),
        this.trigger('ad', 'DELETE', dropOld),
      ]),
    ]);
  }

  /** The owner's rows that free text brings to mind, the best first. */
  async search(
    connection: Connection,
    text: string,
    owner: { column: string; id: string | number },
    limit: number,
  ): Promise<(Row & Match)[]> {
    const { prepareFTS5Query } = await import('./fullTextSearch.ts');
    const expression = prepareFTS5Query(text);
    if (!expression) {
      console.log('No meaningful search terms after processing input.');
      return [];
    }
    const { name, table } = this;
    const [found] = await connection.execute(
      `SELECT ${table}.*, ${name}.rank AS relevance, snippet(${name}, -1, '', '', '...', 10) AS highlight
       FROM ${name} JOIN ${table} ON ${table}.Id = ${name}.rowid
       WHERE ${name} MATCH ? AND ${table}.${owner.column} = ? ORDER BY relevance LIMIT ?`,
      [expression, owner.id, limit],
    );
    return (found?.rows ?? []) as (Row & Match)[];
  }

  /** Reads all texts of the table anew. */
  async rebuild(connection: Connection): Promise<void> {
    await connection.execute(`INSERT INTO ${this.name} (${this.name}) VALUES ('rebuild')`);
  }

  private trigger(suffix: string, event: string, steps: string) {
    return {
      sql: `CREATE TRIGGER IF NOT EXISTS ${this.triggers}_${suffix} AFTER ${event} ON ${this.table} BEGIN ${steps} END`,
    };
  }
}
