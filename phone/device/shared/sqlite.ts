import { readdirSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';

/** Opens a database. Committed writes survive a power failure, and deleted data is overwritten. */
export function openSqlite(file: string): Sqlite.Database {
  try {
    return opened(file);
  } catch (error) {
    // A shared database needs another file, which a full disk has no space for. Exclusive access needs none.
    if (/^SQLITE_(FULL|IOERR)/.test(codeOf(error))) return opened(file, 'EXCLUSIVE');
    throw error;
  }
}

function opened(file: string, locking = 'NORMAL'): Sqlite.Database {
  return explainErrors(file, () => {
    const connection = new Sqlite(file);
    try {
      connection.pragma(`locking_mode = ${locking}`);
      connection.pragma('journal_mode = WAL');
      connection.pragma('synchronous = FULL');
      connection.pragma('secure_delete = ON');
      connection.prepare('SELECT 1 FROM sqlite_schema').get();
      return connection;
    } catch (error) {
      connection.close();
      throw error;
    }
  });
}

const EMPTIED_AFTER_MS = 1000;

/** Deleted and replaced data is still in a database's log until that is emptied. Call `soon` after such a change. */
export function logEmptier(empty: () => void) {
  let timer: NodeJS.Timeout | undefined;
  const emptyNow = () => {
    timer = undefined;
    try {
      empty();
    } catch (error) {
      console.error('What was deleted is still in the log:', error);
    }
  };
  return {
    soon() {
      timer ??= setTimeout(emptyNow, EMPTIED_AFTER_MS).unref();
    },
    stop: () => clearTimeout(timer),
  };
}

export function emptyLog(connection: Sqlite.Database): void {
  connection.pragma('wal_checkpoint(TRUNCATE)');
}

const LOG = '-wal';

/**
 * After a crash, a database's log still holds its last changes. If a copy was put back over the database since, they don't
 * fit it and would damage it, so the log is set aside. Returns whether one was. Called before the databases are opened.
 */
export function setAsideForeignLogs(folder: string): boolean {
  const logs = readdirSync(folder).filter((name) => name.endsWith(`.db${LOG}`));
  return logs.map((name) => setAsideIfForeign(join(folder, name))).includes(true);
}

function setAsideIfForeign(log: string): boolean {
  const file = log.slice(0, -LOG.length);
  if (!statSync(log).size || isWhole(file)) return false;
  const aside = `${log}.old`;
  renameSync(log, aside);
  if (isWhole(file)) return true;
  // The damage has another reason.
  renameSync(aside, log);
  return false;
}

/** Changes nothing: neither the database nor its log. */
function isWhole(file: string): boolean {
  let connection: Sqlite.Database | undefined;
  try {
    connection = new Sqlite(file, { readonly: true });
    return connection.pragma('quick_check(1)', { simple: true }) === 'ok';
  } catch {
    return false;
  } finally {
    connection?.close();
  }
}

const codeOf = (error: unknown) => String((error as { code?: string }).code);

/** Replaces errors about full disks and damaged files with helpful messages. */
export function explainErrors<Result>(file: string, action: () => Result): Result {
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
