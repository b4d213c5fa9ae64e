import type { Database, ResultSet, Row, SqlValue, Statement } from '../../../phone/ports/database.ts';
import { messageOf } from '../utils/errors.ts';

export type Connection = Database;

/** Values by column name. */
export type Values = Record<string, SqlValue | undefined>;

/** The column behind each field of a record. */
export type Columns<Entry> = { [Field in keyof Entry]-?: string };

export function insertInto(table: string, values: Values, verb = 'INSERT'): Statement {
  const names = Object.keys(values);
  return {
    sql: `${verb} INTO ${table} (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})`,
    values: bound(values),
  };
}

export function update(table: string, id: number, values: Values): Statement {
  const changes = Object.keys(values).map((name) => `${name} = ?`);
  return { sql: `UPDATE ${table} SET ${changes.join(', ')} WHERE Id = ?`, values: [...bound(values), id] };
}

/** The record's fields under their column names. */
export function toValues<Entry extends object>(columns: Partial<Columns<Entry>>, record: Partial<Entry>): Values {
  const names = Object.entries(columns) as [keyof Entry, string][];
  return Object.fromEntries(names.map(([field, column]) => [column, record[field] as SqlValue | undefined]));
}

export function fromRow<Entry>(columns: Columns<Entry>, row: Row): Entry {
  const names = Object.entries(columns) as [string, string][];
  return Object.fromEntries(names.map(([field, column]) => [field, row[column] ?? null])) as Entry;
}

/** For steps that may have been taken before. Never fails: what goes wrong is logged. */
export async function executeSqlSuppressErrors(connection: Connection, sql: string): Promise<void> {
  try {
    await connection.execute(sql);
  } catch (error) {
    const message = messageOf(error);
    if (!message.includes('duplicate column name')) console.error(message);
  }
}

/** Operations on tables of the one open connection. */
export class Repository {
  constructor(readonly db: Connection) {}

  protected run({ sql, values }: Statement): Promise<ResultSet[]> {
    return this.db.execute(sql, values as SqlValue[]);
  }

  protected write(sql: string, ...values: SqlValue[]): Promise<ResultSet[]> {
    return this.db.execute(sql, values);
  }

  protected async rows(sql: string, ...values: SqlValue[]): Promise<Row[]> {
    return (await this.db.execute(sql, values))[0]?.rows ?? [];
  }

  protected async row(sql: string, ...values: SqlValue[]): Promise<Row | null> {
    return (await this.rows(sql, ...values))[0] ?? null;
  }

  /** The first column of the first row. */
  protected async number(sql: string, ...values: SqlValue[]): Promise<number> {
    return Number(Object.values((await this.row(sql, ...values)) ?? {})[0] ?? 0);
  }
}

function bound(values: Values): SqlValue[] {
  return Object.values(values).map((value) => value ?? null);
}
