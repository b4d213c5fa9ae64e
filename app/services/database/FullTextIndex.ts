import type { Row, SqlValue, Statement } from '../../../phone/ports/database.ts';
import { messageOf } from '../utils/errors.ts';
import { askTagger } from '../utils/tagger/askTagger.ts';
import { BASE_LETTERS } from '../utils/text.ts';
import type { Connection } from './sql.ts';
import { unspacedWords } from './unspacedWords.ts';

/** What a search tells about a row. */
export interface Match {
  /** The best matching fragment, with the index's letters. */
  highlight: string;
  /** Smaller is better. */
  relevance: number;
}

/** As many can be indexed while one is removed. */
const ROWS_PER_REMOVAL = 30;

const SAME_LETTERS = Object.entries(BASE_LETTERS).flatMap(([letter, base]) => [
  [letter, base],
  [letter.toUpperCase(), base],
]);

/** The tokenizer removes accents, but letters such as "ł" have none, so it would keep them. */
const withBaseLetters = (text: string) =>
  SAME_LETTERS.reduce((all, [from, to]) => `replace(${all}, '${from}', '${to}')`, text);

/**
 * An FTS5 index of a table's texts, in which accents don't count. Triggers keep it up to date; the texts themselves stay in
 * the table.
 */
export class FullTextIndex {
  private readonly name: string;

  constructor(
    private readonly table: string,
    private readonly columns: string[],
    private readonly triggerPrefix: string,
  ) {
    this.name = `${table}_FullTextIndex`;
  }

  /** Creates the index, or replaces that of an earlier version. If this fails, the earlier one stays. */
  async create(connection: Connection): Promise<void> {
    const { name, table, columns, triggerPrefix } = this;
    const texts = columns.join(', ');
    const view = `${name}_Texts`;
    const indexed = columns.map((column) => `${withBaseLetters(column)} AS ${column}`).join(', ');
    const of = (row: 'old' | 'new') => columns.map((column) => withBaseLetters(`${row}.${column}`)).join(', ');
    const addNew = `INSERT INTO ${name} (rowid, ${texts}) VALUES (new.Id, ${of('new')});`;
    const dropOld = `INSERT INTO ${name} (${name}, rowid, ${texts}) VALUES ('delete', old.Id, ${of('old')});`;
    const trigger = (suffix: string, event: string, steps: string) =>
      `CREATE TRIGGER ${triggerPrefix}_${suffix} AFTER ${event} ON ${table} BEGIN ${steps} END`;
    const parts = [
      // The number changes when every index has to be built anew: earlier versions left deleted words in it.
      `CREATE VIEW ${view} /* 2 */ AS SELECT Id, ${indexed} FROM ${table}`,
      `CREATE VIRTUAL TABLE ${name} USING fts5(${texts}, content='${view}', content_rowid='Id',
         tokenize='unicode61 remove_diacritics 2')`,
      trigger('ai', 'INSERT', addNew),
      trigger('atu', `UPDATE OF ${texts}`, `${dropOld} ${addNew}`),
      trigger('ad', 'DELETE', dropOld),
    ];
    const [found] = await connection.execute(
      `SELECT COUNT(*) AS Count FROM sqlite_schema WHERE sql IN (${parts.map(() => '?').join(', ')})`,
      parts,
    );
    if (found?.rows[0]?.Count === parts.length) return;
    const earlier = ['ai', 'au', 'atu', 'ad'].map((suffix) => `DROP TRIGGER IF EXISTS ${triggerPrefix}_${suffix}`);
    const statements = [
      ...earlier,
      `DROP TABLE IF EXISTS ${name}`,
      `DROP VIEW IF EXISTS ${view}`,
      ...parts,
      `INSERT INTO ${name} (${name}, rank) VALUES ('secure-delete', 1)`,
      `INSERT INTO ${name} (${name}) VALUES ('rebuild')`,
    ];
    await connection
      .batch(statements.map((sql) => ({ sql })))
      .catch((error) => console.error('The texts were not indexed:', messageOf(error)));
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
       WHERE ${name} MATCH ${withBaseLetters('?')} AND ${table}.${owner.column} = ? ORDER BY relevance LIMIT ?`,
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
       WHERE ${name} MATCH ${withBaseLetters('?')} AND ${table}.${owner.column} = ? LIMIT 1`,
      [`"${word}"`, owner.id],
    );
    return Boolean(found?.rows?.length);
  }

  /** Deletes rows and all their words: a few are removed from the index, but after many it is built anew, which is faster. */
  delete(condition = '', ...values: SqlValue[]): Statement[] {
    const { name, table } = this;
    const isFew = `(SELECT COUNT(*) FROM ${table} ${condition}) * ${ROWS_PER_REMOVAL} < (SELECT COUNT(*) FROM ${table})`;
    const setSecureDelete = `INSERT INTO ${name} (${name}, rank) SELECT 'secure-delete',`;
    return [
      { sql: `${setSecureDelete} ${isFew}`, values },
      { sql: `DELETE FROM ${table} ${condition}`, values },
      // After removing rows, "optimize" deletes what is left of their words between others.
      {
        sql: `INSERT INTO ${name} (${name})
          SELECT iif(v, 'optimize', 'rebuild') FROM ${name}_config WHERE k = 'secure-delete'`,
      },
      { sql: `${setSecureDelete} 1` },
    ];
  }

  async rebuild(connection: Connection): Promise<void> {
    await connection.execute(`INSERT INTO ${this.name} (${this.name}) VALUES ('rebuild')`);
  }
}
