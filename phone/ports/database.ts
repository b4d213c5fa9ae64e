export type SqlValue = string | number | boolean | null | Uint8Array;

// biome-ignore lint/suspicious/noExplicitAny: a row's columns are known to its repository alone.
export type Row = Record<string, any>;

export interface ResultSet {
  rows: Row[];
  rowsAffected: number;
  insertId?: number;
}

export interface Statement {
  sql: string;
  /** `{insertIdOf: n}` is replaced by the id that statement `n` (from 0) of the batch has inserted. */
  values?: (SqlValue | { insertIdOf: number })[];
}

export interface Database {
  /** Opens the only connection, which later calls reuse. */
  open(name: 'veyra.db'): Promise<void>;
  /** True once, if a copy was put back over the data after a crash, and newer changes were set aside. */
  wasPutBack(): Promise<boolean>;
  /** Runs one statement. */
  execute(sql: string, values?: SqlValue[]): Promise<ResultSet[]>;
  /** Runs all statements in one transaction. */
  batch(statements: Statement[], onProgress?: (done: number) => void): Promise<ResultSet[]>;
  /**
   * For reading large amounts of data: `readSnapshot` sees the database as it is now, without later writes. The
   * snapshot ends with `closeSnapshot`, with the next `openSnapshot`, or after a minute without reads.
   */
  openSnapshot(): Promise<void>;
  readSnapshot(sql: string, values?: SqlValue[]): Promise<ResultSet[]>;
  closeSnapshot(): Promise<void>;
}
