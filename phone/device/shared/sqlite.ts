import Sqlite from 'better-sqlite3';

/** A database file in which a confirmed write survives a power cut. */
export function openSqlite(file: string): Sqlite.Database {
  const connection = new Sqlite(file);
  connection.pragma('journal_mode = WAL');
  connection.pragma('synchronous = FULL');
  return connection;
}
