import { join } from 'node:path';
import type Sqlite from 'better-sqlite3';
import type { Database, ResultSet, SqlValue, Statement } from '../ports/database.ts';
import type { DeviceContext } from './context.ts';
import { emptyLog, explainErrors, logEmptier, openSqlite } from './shared/sqlite.ts';

const KEPT_STATEMENTS = 200;
/** An open snapshot prevents SQLite from emptying its log, so an unused one is closed. */
const UNREAD_SNAPSHOT_MS = 60_000;
/** What may delete or replace data. */
const ERASES = /^\s*(DELETE|DROP|UPDATE|INSERT OR REPLACE)\b/i;
const REFUSED = /^\s*(BEGIN|COMMIT|END|ROLLBACK|SAVEPOINT|RELEASE|ATTACH|DETACH|VACUUM\s+INTO)\b/i;

export function createDatabase(context: DeviceContext, isPutBack: boolean): Database {
  const file = join(context.config.dataFolder, 'veyra.db');
  let connection: Connection | undefined;
  // After a restart of the device, the page may still use a database that it opened before.
  const opened = () => {
    if (!connection) {
      connection = new Connection(file);
      // After a crash, the log is still waiting for that.
      log.soon();
    }
    return connection;
  };
  const log = logEmptier(() => {
    // Not possible while a snapshot is open.
    if (snapshot) log.soon();
    else connection?.emptyLog();
  });
  let snapshot: Connection | undefined;
  let forgotten: NodeJS.Timeout | undefined;
  const closeSnapshot = () => {
    clearTimeout(forgotten);
    snapshot?.close();
    snapshot = undefined;
  };
  context.onClose(() => {
    log.stop();
    closeSnapshot();
    connection?.close();
  });
  return {
    async open(name) {
      if (name !== 'veyra.db') throw new Error(`There is no database "${name}"`);
      opened();
    },
    async wasPutBack() {
      const answer = isPutBack;
      isPutBack = false;
      return answer;
    },
    async execute(sql, values) {
      if (ERASES.test(sql)) log.soon();
      return [explainErrors(file, () => opened().run({ sql, values }))];
    },
    async batch(statements, onProgress) {
      if (statements.some(({ sql }) => ERASES.test(sql))) log.soon();
      return explainErrors(file, () => opened().batch(statements, onProgress));
    },
    async openSnapshot() {
      closeSnapshot();
      // A database that was opened on a full disk allows only one connection. There may be space now.
      if (connection?.isExclusive) {
        connection.close();
        connection = undefined;
        if (opened().isExclusive) throw new Error('No space left');
      }
      snapshot = new Connection(file);
      snapshot.freeze();
      forgotten = setTimeout(closeSnapshot, UNREAD_SNAPSHOT_MS).unref();
    },
    async readSnapshot(sql, values) {
      if (!snapshot) throw new Error('Reading the database was interrupted. Try again.');
      forgotten?.refresh();
      return [snapshot.run({ sql, values })];
    },
    async closeSnapshot() {
      closeSnapshot();
    },
  };
}

class Connection {
  private readonly sqlite: Sqlite.Database;
  private readonly prepared = new Map<string, Sqlite.Statement>();

  constructor(file: string) {
    this.sqlite = openSqlite(file);
  }

  run({ sql, values = [] }: Statement, before: ResultSet[] = []): ResultSet {
    const statement = this.prepare(sql);
    const bound = values.map((value) => toSql(value, before));
    if (statement.reader) return { rows: statement.all(...bound) as ResultSet['rows'], rowsAffected: 0 };
    const { changes, lastInsertRowid } = statement.run(...bound);
    return { rows: [], rowsAffected: changes, insertId: Number(lastInsertRowid) };
  }

  batch(statements: Statement[], onProgress?: (done: number) => void): ResultSet[] {
    const results: ResultSet[] = [];
    this.sqlite.transaction(() => {
      for (const statement of statements) {
        results.push(this.run(statement, results));
        onProgress?.(results.length);
      }
    })();
    return results;
  }

  get isExclusive(): boolean {
    return this.sqlite.pragma('locking_mode', { simple: true }) === 'exclusive';
  }

  emptyLog(): void {
    emptyLog(this.sqlite);
  }

  /** Starts a read transaction: later writes of others aren't visible. */
  freeze(): void {
    this.sqlite.pragma('query_only = ON');
    this.sqlite.exec('BEGIN');
    this.sqlite.prepare('SELECT 1 FROM sqlite_schema').get();
  }

  close(): void {
    this.sqlite.close();
  }

  private prepare(sql: string): Sqlite.Statement {
    const known = this.prepared.get(sql);
    if (known) return known;
    if (REFUSED.test(sql)) throw new Error('Use database.batch for what must stand or fall together');
    const statement = this.sqlite.prepare(sql);
    if (this.prepared.size >= KEPT_STATEMENTS) this.prepared.delete(this.prepared.keys().next().value ?? '');
    this.prepared.set(sql, statement);
    return statement;
  }
}

function toSql(value: SqlValue | { insertIdOf: number } | undefined, before: ResultSet[]): SqlValue {
  if (typeof value === 'boolean') return value ? 1 : 0;
  if (value === undefined || value === null) return null;
  if (typeof value !== 'object' || value instanceof Uint8Array) return value;
  const id = before[value.insertIdOf]?.insertId;
  if (id === undefined) throw new Error(`Statement ${value.insertIdOf} inserted no row`);
  return id;
}
