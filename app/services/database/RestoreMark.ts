import type { Statement } from '../../../phone/ports/database.ts';
import { Repository } from './sql.ts';

/** Stands in the database itself, so that it is set in the same transaction as the restored rows. */
const IS_RESTORING = 1;

export const SET_RESTORE_MARK: Statement = { sql: `PRAGMA user_version = ${IS_RESTORING}` };

/**
 * Set while the rows of a backup are restored, but not yet its files and settings. On a full disk that may take days. Until then
 * nobody may delete files that only settings name.
 */
export class RestoreMark extends Repository {
  async isRestoring(): Promise<boolean> {
    return (await this.number('PRAGMA user_version')) === IS_RESTORING;
  }

  async endRestore(): Promise<void> {
    await this.write('PRAGMA user_version = 0');
  }
}
