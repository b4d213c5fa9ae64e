import type { Row } from '../../../phone/ports/database.ts';
import { askTagger } from '../utils/tagger/askTagger.ts';
import { type Connection, executeSqlSuppressErrors } from './sql.ts';
import { unspacedWords } from './unspacedWords.ts';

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
    const words = unspacedWords(text);
    if (words.length) return this.lookThrough(connection, words, owner, limit);
    const expression = await askTagger('searchExpression', text);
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

  /** Without the index: the rows with the most of these words first. */
  private async lookThrough(
    connection: Connection,
    words: string[],
    owner: { column: string; id: string | number },
    limit: number,
  ): Promise<(Row & Match)[]> {
    const { table } = this;
    const texts = this.columns.map((column) => `COALESCE(${column}, '')`).join(" || ' ' || ");
    const count = words.map(() => '(instr(Texts, ?) > 0)').join(' + ');
    const [found] = await connection.execute(
      `WITH Owned AS (SELECT Id, lower(${texts}) AS Texts FROM ${table} WHERE ${owner.column} = ?),
         Counted AS (SELECT Id, Texts, ${count} AS Words FROM Owned)
       SELECT ${table}.*, -Words AS relevance, substr(Texts, max(1, instr(Texts, ?) - 10), 40) AS highlight
       FROM Counted JOIN ${table} ON ${table}.Id = Counted.Id
       WHERE Words > 0 ORDER BY Words DESC, ${table}.Id DESC LIMIT ?`,
      [owner.id, ...words, words[0] ?? '', limit],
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
