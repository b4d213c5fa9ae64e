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
  /** `{insertIdOf: n}` stands for the id inserted by statement n of the batch, from 0. */
  values?: (SqlValue | { insertIdOf: number })[];
}

export interface Database {
  /** Opens the one connection; later calls give the same. */
  open(name: 'veyra.db'): Promise<void>;
  /** One statement. */
  execute(sql: string, values?: SqlValue[]): Promise<ResultSet[]>;
  /** All or nothing. */
  batch(statements: Statement[], onProgress?: (done: number) => void): Promise<ResultSet[]>;
  /**
   * For reading very much: `readSnapshot` sees the database as it is now, whatever is written meanwhile. It ends with
   * `closeSnapshot`, with the next one, and when nothing is read for a minute.
   */
  openSnapshot(): Promise<void>;
  readSnapshot(sql: string, values?: SqlValue[]): Promise<ResultSet[]>;
  closeSnapshot(): Promise<void>;
}
