import Sqlite from 'better-sqlite3';

/** A database file in which a confirmed write survives a power cut. */
export function openSqlite(file: string): Sqlite.Database {
  try {
    return opened(file);
  } catch (error) {
    // Sharing a database takes another file, for which a full disk has no room. Nobody else reads this one.
    if (/^SQLITE_(FULL|IOERR)/.test(codeOf(error))) return opened(file, 'EXCLUSIVE');
    throw error;
  }
}

function opened(file: string, locking = 'NORMAL'): Sqlite.Database {
  return inPlainWords(file, () => {
    const connection = new Sqlite(file);
    try {
      connection.pragma(`locking_mode = ${locking}`);
      connection.pragma('journal_mode = WAL');
      connection.pragma('synchronous = FULL');
      connection.prepare('SELECT 1 FROM sqlite_schema').get();
      return connection;
    } catch (error) {
      connection.close();
      throw error;
    }
  });
}

const codeOf = (error: unknown) => String((error as { code?: string }).code);

/** Says of a full disk and of a damaged file what the user can do about it. */
export function inPlainWords<Result>(file: string, action: () => Result): Result {
  try {
    return action();
  } catch (error) {
    const code = codeOf(error);
    const text = /^SQLITE_(NOTADB|CORRUPT)/.test(code)
      ? `${file} is damaged. Put a copy of it in its place, or move it away to begin with an empty one.`
      : code === 'SQLITE_FULL' && 'No space left';
    throw text ? Object.assign(new Error(text), { code }) : error;
  }
}
