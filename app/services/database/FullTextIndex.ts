import type { Row, SqlValue, Statement } from '../../../phone/ports/database.ts';
import { askTagger } from '../utils/tagger/askTagger.ts';
import { type Connection, executeSqlSuppressErrors } from './sql.ts';
import { unspacedWords } from './unspacedWords.ts';

/** What a search tells about a row. */
export interface Match {
  /** The best matching fragment. */
  highlight: string;
  /** Smaller is better. */
  relevance: number;
}

/** An FTS5 index of a table's texts. Triggers keep it up to date; the texts themselves stay in the table. */
export class FullTextIndex {
  private readonly name: string;

  constructor(
    private readonly table: string,
    private readonly columns: string[],
    private readonly triggerPrefix: string,
  ) {
    this.name = `${table}_FullTextIndex`;
  }

  async create(connection: Connection): Promise<void> {
    const { name, table, columns } = this;
    const texts = columns.join(', ');
    const of = (row: 'old' | 'new') => columns.map((column) => `${row}.${column}`).join(', ');
    const addNew = `INSERT INTO ${name} (rowid, ${texts}) VALUES (new.Id, ${of('new')});`;
    const dropOld = `INSERT INTO ${name} (${name}, rowid, ${texts}) VALUES ('delete', old.Id, ${of('old')});`;
    const keepsDeletedWords = `NOT EXISTS (SELECT 1 FROM ${name}_config WHERE k = 'secure-delete')`;
    await Promise.all([
      executeSqlSuppressErrors(
        connection,
        `CREATE VIRTUAL TABLE IF NOT EXISTS ${name} USING fts5(${texts}, content='${table}', content_rowid='Id')`,
      ),
      // Indexes rows older than the index, which otherwise couldn't be changed or deleted. Also replaces an index of an
      // early version, which keeps the words of deleted texts.
      executeSqlSuppressErrors(
        connection,
        `INSERT INTO ${name} (${name}) SELECT 'rebuild'
         WHERE (SELECT COUNT(*) FROM ${name}_docsize) <> (SELECT COUNT(*) FROM ${table}) OR ${keepsDeletedWords}`,
      ),
      executeSqlSuppressErrors(
        connection,
        `INSERT INTO ${name} (${name}, rank) SELECT 'secure-delete', 1 WHERE ${keepsDeletedWords}`,
      ),
      connection.batch([
        // Early versions had one for all columns.
        { sql: `DROP TRIGGER IF EXISTS ${this.triggerPrefix}_au` },
        this.trigger('ai', 'INSERT', addNew),
        this.trigger('atu', `UPDATE OF ${texts}`, `${dropOld} ${addNew}`),
        this.trigger('ad', 'DELETE', dropOld),
      ]),
    ]);
  }

  /** The owner's rows that match free text, the best first. */
  async search(
    connection: Connection,
    text: string,
    owner: { column: string; id: string | number },
    limit: number,
  ): Promise<(Row & Match)[]> {
    const words = unspacedWords(text);
    if (words.length) return this.searchWithoutIndex(connection, words, owner, limit);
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

  /** For scripts that the index can't split into words. Rows with the most of these words come first. */
  private async searchWithoutIndex(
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

  /** Whether one of the owner's rows contains this word, written in letters and digits only. */
  async hasWord(
    connection: Connection,
    word: string,
    owner: { column: string; id: string | number },
  ): Promise<boolean> {
    if (unspacedWords(word).length) return (await this.searchWithoutIndex(connection, [word], owner, 1)).length > 0;
    const { name, table } = this;
    const [found] = await connection.execute(
      `SELECT 1 FROM ${name} JOIN ${table} ON ${table}.Id = ${name}.rowid
       WHERE ${name} MATCH ? AND ${table}.${owner.column} = ? LIMIT 1`,
      [`"${word}"`, owner.id],
    );
    return Boolean(found?.rows?.length);
  }

  /**
   * Deletes many rows ten times as fast: their words are removed from the index together, not row by row.
   */
  delete(condition = '', ...values: SqlValue[]): Statement[] {
    const { name, table } = this;
    const setSecureDelete = (isOn: 0 | 1) => `INSERT INTO ${name} (${name}, rank) VALUES ('secure-delete', ${isOn})`;
    return [
      { sql: setSecureDelete(0) },
      { sql: `DELETE FROM ${table} ${condition}`, values },
      { sql: `INSERT INTO ${name} (${name}) VALUES ('optimize')` },
      { sql: setSecureDelete(1) },
    ];
  }

  async rebuild(connection: Connection): Promise<void> {
    await connection.execute(`INSERT INTO ${this.name} (${this.name}) VALUES ('rebuild')`);
  }

  private trigger(suffix: string, event: string, steps: string) {
    return {
      sql: `CREATE TRIGGER IF NOT EXISTS ${this.triggerPrefix}_${suffix} AFTER ${event} ON ${this.table} BEGIN ${steps} END`,
    };
  }
}
