import { join } from 'node:path';
import type Sqlite from 'better-sqlite3';
import type { Database, ResultSet, SqlValue, Statement } from '../ports/database.ts';
import type { DeviceContext } from './context.ts';
import { inPlainWords, openSqlite } from './shared/sqlite.ts';

const KEPT_STATEMENTS = 200;
const REFUSED = /^\s*(BEGIN|COMMIT|END|ROLLBACK|SAVEPOINT|RELEASE|ATTACH|DETACH|VACUUM\s+INTO)\b/i;

export function createDatabase(context: DeviceContext): Database {
  const file = join(context.config.dataFolder, 'veyra.db');
  let connection: Connection | undefined;
  // Whoever calls may have opened it before the device started anew.
  const opened = () => {
    connection ??= new Connection(file);
    return connection;
  };
  context.onClose(() => connection?.close());
  return {
    async open(name) {
      if (name !== 'veyra.db') throw new Error(`There is no database "${name}"`);
      opened();
    },
    async execute(sql, values) {
      return [inPlainWords(file, () => opened().run({ sql, values }))];
    },
    async batch(statements, onProgress) {
      return inPlainWords(file, () => opened().batch(statements, onProgress));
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
