import type { Statement } from '../../../phone/ports/database.ts';
import { Repository } from './sql.ts';

/** In the database itself, so that it comes with the restored rows or not at all. */
const RESTORED = 1;

export const SET_RESTORE_MARK: Statement = { sql: `PRAGMA user_version = ${RESTORED}` };

/** Says that what belongs to restored rows may still be on its way. */
export class RestoreMark extends Repository {
  async isRestoring(): Promise<boolean> {
    return (await this.number('PRAGMA user_version')) === RESTORED;
  }

  async endRestore(): Promise<void> {
    await this.write('PRAGMA user_version = 0');
  }
}
