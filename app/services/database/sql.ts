import type { Database, ResultSet, Row, SqlValue, Statement } from '../../../phone/ports/database.ts';
import { messageOf } from '../utils/errors.ts';
import type { TableDefinition } from './defineTable.ts';

export type Connection = Database;

/** Values by column name. */
export type Values = Record<string, SqlValue | undefined>;

export function insertInto(table: string, values: Values, verb = 'INSERT'): Statement {
  const names = Object.keys(values);
  return {
    // Not VALUES: a condition may follow.
    sql: `${verb} INTO ${table} (${names.join(', ')}) SELECT ${names.map(() => '?').join(', ')}`,
    values: bound(values),
  };
}

export function update(table: string, id: number, values: Values): Statement {
  const changes = Object.keys(values).map((name) => `${name} = ?`);
  return { sql: `UPDATE ${table} SET ${changes.join(', ')} WHERE Id = ?`, values: [...bound(values), id] };
}

/** For statements that may have run before, such as adding a column. Errors are logged, not thrown. */
export async function executeSqlSuppressErrors(connection: Connection, sql: string): Promise<void> {
  try {
    await connection.execute(sql);
  } catch (error) {
    const message = messageOf(error);
    if (!message.includes('duplicate column name')) console.error(message);
  }
}

/** Base class of all that reads and writes tables. */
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

  /** `condition` is what follows "FROM table", such as "WHERE Id = ?". */
  protected async find<Entry extends object>(
    { name, toRecord }: TableDefinition<Entry>,
    condition = '',
    ...values: SqlValue[]
  ): Promise<Entry[]> {
    return (await this.rows(`SELECT * FROM ${name} ${condition}`, ...values)).map(toRecord);
  }

  protected async findFirst<Entry extends object>(
    table: TableDefinition<Entry>,
    condition: string,
    ...values: SqlValue[]
  ): Promise<Entry | null> {
    return (await this.find(table, `${condition} LIMIT 1`, ...values))[0] ?? null;
  }

  /** The first column of the first row. */
  protected async number(sql: string, ...values: SqlValue[]): Promise<number> {
    return Number(Object.values((await this.row(sql, ...values)) ?? {})[0] ?? 0);
  }
}

function bound(values: Values): SqlValue[] {
  return Object.values(values).map((value) => value ?? null);
}
